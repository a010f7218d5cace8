import { documents } from '../../../../demo/uavorders/documents'
import { road } from '../../../../test/roads'
import { wjshCtrl } from './wjsh'

road('a construction document is reviewed', {
  as: 'sunhao',
  state: 'wjsh',
  open: () => wjshCtrl({ wjItem: { id: 'document-1', status: '2' } }),
  async fill({ getwjxx, getwjspjllist, form }) {
    if (!getwjxx.ready) await getwjxx.again()
    if (!getwjspjllist.ready) await getwjspjllist.again()
    Object.assign(form, { result: '1', resultName: '通过', appssrid: 'u-liuyang', appssrname: '刘洋' })
  },
  changes: ({ form }) => Object.assign(form, { result: '2', resultName: '不通过' }),
  // without the document its page has no button
  save: async ({ getwjxx, save }) => void (getwjxx.ready && (await save())),
  record: 'POST /Wjcy/savewjsh',
  overtakes(world) {
    const document = documents(world).find(({ id }) => id === 'document-1')!
    document.records.push({ czlx: '方案审核', userName: '王芳', result: '通过' })
    document.reviewer = 'u-liuyang'
  },
})
