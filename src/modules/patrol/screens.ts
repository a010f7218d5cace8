import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const toDo = () => import('./smart/daiBanForXunShi.vue')
const smart = () => import('./smart/zhinengqiandao.vue')
const channelList = () => import('./channel/channelList.vue')
const atChannel = () => import('./channel/qianDao_tdkh.vue')
const noteReport = () => import('./notes/noteReport.vue')
const capture = () => import('./spot/suiShouPaiForUpload.vue')

export const screens = {
  riChangXunShi: screen(() => import('./visit/riChangXunShi.vue'), { item: 'zhouqi' }),
  qianDaoTaskList: screen(() => import('./visit/qianDaoTaskList.vue')),
  qianDao: screen(() => import('./visit/qianDao.vue')),
  qiandao_yiganliuta: screen(() => import('./visit/qiandao_yiganliuta.vue')),

  zhinengqiandao: screen(smart, { title: '智能签到', follows: true }),
  zhinengqiandao_fujin: screen(smart, { title: '附近签到', follows: false }),
  daiBanForXunShi: screen(toDo, { edition: 'daiBanForXunShi' }),
  daiBanForXunShiUpgrades: screen(toDo, { edition: 'daiBanForXunShiUpgrades' }),
  daiBanForXunShiYJ: screen(toDo, { edition: 'daiBanForXunShiYJ' }),

  tongdaoXunshiForRenWuList: screen(channelList, { kind: 'task' }),
  tongdaoXunshiList: screen(channelList, { kind: 'periodic' }),
  tongdaoXunshiJiluList: listState(() => import('./channel/tongdaoXunshiJiluList'), 'tongdaoXunshiJiluListCtrl'),
  qianDao_tdkh: screen(atChannel),
  qianDao_tdkh_dwh: screen(atChannel, { points: true }),
  tongdaoXunshiMap: screen(() => import('./channelMap/tongdaoXunshiMap.vue')),
  tongdaoAnaylze: screen(() => import('./channelMap/tongdaoAnaylze.vue')),

  olvuScribblings: listState(() => import('./notes/olvuScribblings'), 'olvuScribblingsCtrl'),
  olvuScribblingsForm: screen(() => import('./notes/olvuScribblingsForm.vue')),
  olvuScribblingsQXReport: screen(noteReport, { kind: 'defect' }),
  olvuScribblingsYHReport: screen(noteReport, { kind: 'hazard' }),

  suiShouPai: screen(() => import('./spot/suiShouPai.vue')),
  suiShouPaiDetails: screen(() => import('@/domain/spot/suiShouPaiDetails.vue')),
  suiShouPaiForUploadPic: screen(capture, { kind: 'picture' }),
  suiShouPaiForUploadVoice: screen(capture, { kind: 'voice' }),
  suiShouPaiForUploadVideo: screen(capture, { kind: 'video' }),

  daoxianyjgk: screen(() => import('./crimp/daoxianyjgk.vue')),
  daoxianyjgkList: listState(() => import('./crimp/daoxianyjgkList'), 'daoxianyjgkListCtrl'),
  daoxianyjgkDetail: screen(() => import('./crimp/daoxianyjgkDetail.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
