/*
 * Maps the names of the map module's screens to their code: boards, globe, tower areas and tracks.
 * The imports stand inside functions, so building this table loads none of the pages. Its type is
 * then merged into States.
 */
import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

/**
 * Both area lists come from this one module; the string given to listState says which controller
 * to take, so it must match the export's name.
 */
const areaLists = () => import('./areas/areaLists')
/**
 * The two area forms share this page and differ in the controller named below.
 */
const areaForm = statesOf(() => import('./areas/AreaFormPage.vue'))

export const screens = {
  position: screen(() => import('./board/position.vue')),
  position_shenji: screen(() => import('./board/position_shenji.vue')),
  GlobeMapIndex: screen(() => import('./globe/GlobeMapIndex.vue')),

  bascTowerAreaConfigList: screen(() => import('./areas/bascTowerAreaConfigList.vue')),
  bascTowerAreaList: listState(areaLists, 'bascTowerAreaListCtrl'),
  bascTowerAreaRecordList: listState(areaLists, 'bascTowerAreaRecordListCtrl'),
  basCTowerAreaForm2: areaForm(() => import('./areas/areaForm'), 'basCTowerAreaForm2Ctrl'),
  basCTowerAreaForm: areaForm(() => import('./areas/areaForm'), 'basCTowerAreaFormCtrl'),
  basCTowerAreaRecordReport: screen(() => import('./areas/basCTowerAreaRecordReport.vue')),
  basCTowerAreaRecordDerails: screen(() => import('./areas/basCTowerAreaRecordDerails.vue')),

  // the ways that linemen have found to towers: recorded, uploaded, and followed by the next one
  guijicaiji: screen(() => import('./tracks/guijicaiji.vue')),
  guijiList: screen(() => import('./tracks/guijiList.vue')),
  guijishow: screen(() => import('./tracks/guijishow.vue')),
}
type Table = typeof screens
/**
 * Since States extends the table's type, a screen added above is known there without being listed
 * again.
 */
declare module '@/core/screens' {
  interface States extends Table {}
}
