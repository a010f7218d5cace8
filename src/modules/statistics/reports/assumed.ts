import type { Figure } from './shared'

/** The members of the reports' rows that no server is known to send. A column whose member is missing shows dashes. */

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
/** A row of the plan reports. Only the periodic report by team is known to send `officeName` and `percent`. */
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
/** How many people had the app open: those of one kind in a part of the day or month, or those of one team. */
export interface OpenRow {
  batchno?: string | number
  /** In the report of a month, the part of it that the row counts. */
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

/**
 * The request for the towers behind a figure has a parameter `dragFlag`, whose values are not known. Ours tell which
 * list the figure stands in.
 */
export const dragFlags = { office: '0', line: '1', section: '2' }
