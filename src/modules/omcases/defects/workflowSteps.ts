import type { DangerRecord } from '@/domain/danger/dangerRecord'

/** What the user has chosen at a step. */
export interface Choices {
  through?: string
  throughXQ?: string
  dangerRange?: string
  /** "2" asks for materials, "1" for none. */
  report?: string
}
/** One step of the defects' workflow: what it asks the user, and which branch his answers take. */
export interface WorkflowStep {
  title?: string
  /** The dictionaries whose items answer its questions. */
  groups?: readonly string[]
  /** The user also says whether materials are needed, and may correct the report. */
  reviews?: boolean
  withoutOpinion?: boolean
  flag?: (chosen: Choices, record: DangerRecord) => string | undefined
}

/** Serious and critical defects are the business of the production technology section, the others of the station. */
const grave = (grade: unknown) => ['2', '3'].includes(String(grade))
/** The branch that a decision takes: "1" passed, "2" rejected, where a step has no `flags` of its own. */
const branch = (decision = '', flags: Record<string, string> = { 1: '1', 2: '2' }) => flags[decision]
const grading = ['DANGER_CHECK_TYPE', 'DANGER_TYPE_DESCRIBE_GRADE']
const agreement = ['DANGER_AGREED_DISAGREED']

export const workflowSteps: Record<string, WorkflowStep | undefined> = {
  // the technician passes, rejects or defers a report
  jsysh: {
    groups: ['RECORD_TYPE_SH_NEW', ...grading],
    reviews: true,
    flag: ({ through, dangerRange, report }) =>
      branch(through, { 1: grave(dangerRange) || report === '2' ? '2' : '1', 2: '3', 3: '4' }),
  },
  // the section reviews what he has passed on, and what he has deferred
  sjksh: { groups: ['RECORD_TYPE_SH', ...grading], reviews: true, flag: ({ through }) => branch(through) },
  sjksh_zbcl: { groups: ['RECORD_TYPE_SH'], withoutOpinion: true, flag: ({ through }) => branch(through) },
  // the reporter corrects a rejected report
  qxqr: { title: '缺陷修改', withoutOpinion: true },
  sbzrcl: { title: '设备主人处理' },
  // the technician accepts the repair, and after him the section
  jsyxq: {
    groups: agreement,
    flag: ({ throughXQ }, { dangerRange }) => branch(throughXQ, { 1: grave(dangerRange) ? '2' : '1', 2: '3' }),
  },
  sjkxq: { groups: agreement, flag: ({ throughXQ }) => branch(throughXQ) },
}
