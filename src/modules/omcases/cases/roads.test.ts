import { type Road, walkRoads } from '../../../../test/roads'
import { localFile, settled } from '../../../../test/client'
import { dangerRecordDetailsCtrl } from './dangerRecordDetails'
import { recordFilesCtrl } from './recordFiles'

const dossierFile: Road<ReturnType<typeof recordFilesCtrl>> = {
  name: 'a document joins the dossier of a case',
  om: true,
  from: 'dangerRecordDetails',
  open: () => recordFilesCtrl({ id: 'case-4', item: { id: '3-2', name: '现场勘察记录', graude: 25, sort: 2 } }),
  async fill({ draft }) {
    await draft.ready()
    draft.form.describe ||= '已勘察'
    while (draft.photos.photos.length < 2) await draft.photos.put(localFile(`shot-${draft.photos.photos.length}.jpg`))
  },
  save: ({ saveFiles }) => saveFiles(),
  isDone: ({ draft }) => !draft.photos.photos.length,
  record: 'POST /olvuHiddenDangerYJ/saveFiles',
  untold: 'POST /image/upload: whose file is not named by a record yet',
}
const flowRecord: Road<ReturnType<typeof dangerRecordDetailsCtrl>> = {
  name: 'somebody records what he has done about a case',
  om: true,
  open: () => dangerRecordDetailsCtrl({ id: 'case-4' }),
  async fill({ flow, found }) {
    const { draft } = flow
    await draft.ready()
    if (!found.ready) await found.again()
    await settled()
    if (!draft.form.idList.length) flow.contactId('3-2')
    draft.form.opconten ||= '已勘察'
    if (!draft.photos.photos.length) await draft.photos.put(localFile('shot.jpg'))
  },
  save: ({ flow }) => flow.saveFlow(),
  record: 'POST /olvuHiddenDangerYJ/saveFlow',
}
const roads = [dossierFile, flowRecord]

walkRoads(roads)
