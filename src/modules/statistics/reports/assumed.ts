import type { Figure } from './shared'

/** The members of the reports' rows that no server is known to send. A column whose member does not come shows dashes. */

/** A team, a line or a section, with the towers that it has to reach. */
export interface ReachedRow {
  unitname?: string
  lineName?: string
  sectionName?: string
  basCSection?: { sectionName?: string; basCLine?: { lineName?: string } }
  zgts?: Figure
  yxsgts?: Figure
  gtddl?: Figure
}
/** A row of the plan reports, other than a team's of the periodic one. */
export interface PlanRow {
  officeName?: string
  lineName?: string
  percent?: Figure
}
/** A team's patrol records of some days. */
export interface CountRow {
  unitname?: string
  count?: Figure
}
/** The people of one kind in one period, or those of one team, and how many of them had the app open. */
export interface OpenRow {
  batchno?: string | number
  /** The period of the month's report. */
  batchdate?: string
  batchname?: string
  userType?: string
  unitid?: string
  unitname?: string
  total?: Figure
  count?: Figure
  rate?: Figure
}
export interface OpenPerson {
  empName?: string
  unitname?: string
  /** In words. */
  status?: string
}
export interface CompanyRow extends Pick<ReachedRow, 'zgts' | 'yxsgts' | 'gtddl'> {
  companyName?: string
  count?: Figure
}

/** The `dragFlag` of the request for the towers behind a figure. Its values are not known: we name the figure's list. */
export const dragFlags = { office: '0', line: '1', section: '2' }
