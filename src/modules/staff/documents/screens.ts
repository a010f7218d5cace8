import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const folders = () => import('./folders.vue')
const classes = () => import('./classes')
export const screens = {
  dataCenterIndex: screen(folders, { area: 'management' }),
  dataCenter: listState(classes, 'classesCtrl', { area: 'management' }),
  dcDownLoadIndex: screen(folders, { area: 'downloads' }),
  fileDownload: listState(classes, 'classesCtrl', { area: 'downloads' }),
  dcShoucangIndex: screen(folders, { area: 'favourites' }),
  dcShoucang: listState(classes, 'classesCtrl', { area: 'favourites' }),
  dataDetail: screen(() => import('./dataDetail.vue')),
  dataRole: screen(() => import('./dataRole.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
