import type { Column } from '@/kit/table/columns'
import type { ReachedRow } from './assumed'
import { rateColumn } from './shared'

export const lineOf = (row: ReachedRow) => row.basCSection?.basCLine?.lineName ?? row.lineName
const sectionOf = (row: ReachedRow) => row.basCSection?.sectionName ?? row.sectionName
/** Whose towers are listed behind a row. For a section the servers list the towers of its whole line. */
export const listedOf = (row: ReachedRow) =>
  sectionOf(row) ? `${lineOf(row) ?? ''}全线` : (lineOf(row) ?? row.unitname ?? '')

/** The columns that say whose reached towers a row counts: those of a team, a line or a section. */
export const nameColumns = {
  office: { label: '班组', text: row => row.unitname },
  line: { label: '线路', text: lineOf },
  section: { label: '区段', text: row => [lineOf(row), sectionOf(row)].filter(Boolean).join(' ') },
} satisfies Record<string, Column<ReachedRow>>

export const rate = rateColumn<ReachedRow>('到达率', row => row.gtddl)
export const reachedColumns: Column<ReachedRow>[] = [
  rate,
  { label: '已巡视', text: row => row.yxsgts },
  { label: '杆塔数', text: row => row.zgts },
]
