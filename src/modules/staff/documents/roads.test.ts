import { client, localFile } from '../../../../test/client'
import { road } from '../../../../test/roads'
import { feedback } from '@/core/feedback'
import { foldersCtrl } from './folders'

const named = ({ rows }: ReturnType<typeof foldersCtrl>['screen']) =>
  rows.filter(({ file }) => file?.dataName === '培训.zip').length
let before = 0
road('a document is uploaded', {
  as: 'sunhao',
  open: () => foldersCtrl({ area: 'management' }),
  fill({ screen }) {
    client.script['TaskLocation coolMethod'] = () => localFile('培训.zip')
    before = named(screen)
  },
  save: ({ screen }) => screen.buttons()[0].tap(),
  meets: () => feedback.sheets.at(-1)?.choose(0),
  isDone: ({ screen }) => named(screen) > before,
  record: 'POST /dataCenter/dataCenterUpload',
})
