import { screen } from '@/core/screens'
import type { CrossingKind } from './crossings'
import type { TzListKind } from './tzLists'

/** One of the lists behind the statistics panels. */
const tzList = (kind: TzListKind) => screen(() => import('./tzLists.vue'), { kind })
const crossings = (kind: CrossingKind) => screen(() => import('./crossings.vue'), { kind })

export const screens = {
  taiZhangList: screen(() => import('./taiZhangList.vue')),
  taiZhangForm: screen(() => import('./taiZhangForm.vue')),
  chooseLine: screen(() => import('./chooseLine.vue')),
  lineIndexToTowerModify: screen(() => import('./lineIndexToTowerModify.vue')),
  dsjJcglJiaokuaTaizhang: crossings('ledger'),
  dsjJcglJiaokuaTaizhangRecode: crossings('records'),
  dsjAccrossList: crossings('three'),
  deptList: tzList('dept'),
  lineList: tzList('line'),
  towerTzList: tzList('tower'),
  userTzList: tzList('user'),
  scribblingsTzList: tzList('scribblings'),
  xsTzList: tzList('xs'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
