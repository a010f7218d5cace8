import { road } from '../../../../test/roads'
import { drawing } from '../../../../test/signature'
import { signing } from '@/kit/signature/signing'
import { jxglCtrl } from './jxgl'

const item = { id: 'rwd-new', pushType: 'workSign', workStatus: '010', content: '工作任务单签发人签名' } as const

road('a task sheet is signed', {
  as: 'wujun',
  state: 'jxgl',
  open: () => signing(jxglCtrl({ item, signType: '2', whose: 'user' })),
  fill: ({ image }) => void (image.value = drawing),
  record: 'POST /jxgl/saveSign',
  single: true,
})
