import { httpBare, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { gotoDetail } from '@/core/screens'
import { periodFilter } from '@/kit/filter/periodFilter'
import { pagedList } from '@/kit/list/pagedList'
import type { CrimpRecord } from './crimpRecord'

const unlessBlank = (text: unknown) => (String(text ?? '').trim() ? String(text) : undefined)

/** The crimp records of a period. */
export function daoxianyjgkListCtrl() {
  const more = [
    { key: 'userName', label: '人员姓名' },
    { key: 'lineName', label: '线路名称' },
  ]
  const filter = periodFilter(more, () => list.refresh())
  const list = pagedList<CrimpRecord>(async () => {
    const { firstDateStr: beginDateStr, endDateStr, userName, lineName } = filter.params()
    const params: Params = {
      beginDateStr,
      endDateStr,
      userName: unlessBlank(userName),
      lineName: unlessBlank(lineName),
    }
    const rows = await httpBare<CrimpRecord[]>({ method: 'get', url: '/xunshi/getDaoxianyjgklist', params })
    return { rows: asList(rows), more: false }
  })
  return { filter, list, open: (record: CrimpRecord) => gotoDetail('daoxianyjgkDetail', record) }
}
