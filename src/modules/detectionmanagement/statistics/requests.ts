import { alert } from '@/core/feedback'
import { type Answer, tellRefused } from '@/core/http'
import { type PageRequest, serverPage } from '@/kit/list'
import type { AssumedRate } from './assumed'

export interface Station {
  deptId?: string
  deptName?: string
}
/** A station, a kind of detection or a line, with the percentage of its tasks that are done. */
export interface RateRow extends Station, AssumedRate {
  wcl?: number | string
}

export const tellRefusal = ({ flag }: Answer) => tellRefused(() => alert('提示', flag || '查询失败'))

/** A page of one of the lists. If the server refuses the first page, the user is told why. */
export const statisticsPage = <R>(pageNo: number, what: PageRequest<R>) =>
  serverPage<R>(pageNo, { ...what, refused: pageNo === 1 ? tellRefusal : undefined })
