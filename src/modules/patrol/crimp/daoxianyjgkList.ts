import { gotoDetail } from '@/core/screens'
import { periodFilter } from '@/kit/filter/periodFilter'
import { pagedList } from '@/kit/list/pagedList'
import { type CrimpRecord, crimpRecords } from './requests'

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
    const names = { userName: unlessBlank(userName), lineName: unlessBlank(lineName) }
    return { rows: await crimpRecords({ beginDateStr, endDateStr, ...names }), more: false }
  })
  return { filter, list, open: (record: CrimpRecord) => gotoDetail('daoxianyjgkDetail', record) }
}
