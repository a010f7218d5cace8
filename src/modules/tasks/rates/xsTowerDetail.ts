import { spokenTime } from '@/kit/dates/format'
import { counted, listScreen, serverPage } from '@/kit/list'
import type { ListedTower } from './assumed'

export interface TowersParams {
  /** The row that was tapped. */
  item?: object
  /** 1 the patrolled towers, 2 the others. */
  type: string | number
  deptId?: string
  lineId?: string
  /** "1" professional, "2" specialised patrols. */
  major?: string
  /** "1" by machine, "0" on foot. */
  machineFlag?: string
}
const titles: Record<number, string> = { 1: '已巡视杆塔', 2: '未巡视杆塔' }

/** The towers behind a rate. Those of one kind of patrol come all at once, others in pages (`paged`). */
export const xsTowerDetailCtrl = ({
  type,
  deptId,
  lineId,
  major,
  machineFlag,
  paged,
}: TowersParams & { paged: boolean }) =>
  listScreen<ListedTower>({
    title: titles[Number(type)] ?? '',
    pages({ pageNo }) {
      const request = { method: 'get', params: { deptId, lineId, pageType: type, major, machineFlag } } as const
      if (!paged) return serverPage(pageNo, { ...request, url: '/trans/xunshiForWeiXun', success: null })
      const timeout = pageNo > 1 ? 20_000 : undefined
      return serverPage(pageNo, {
        ...request,
        url: '/trans/xstowerRecordList',
        timeout,
        success: '1',
        paging: counted(10),
      })
    },
    // the name of a tower mostly contains that of its line, which is not repeated then
    row: ({ towerName, lineName = '', xunshiTime }) => ({
      title: towerName,
      lines: [!towerName?.includes(lineName) && lineName, spokenTime(xunshiTime)],
    }),
  })
