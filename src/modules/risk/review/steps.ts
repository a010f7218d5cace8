import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { gradeDicts } from '@/domain/danger/grades'
import type { Step } from '@/domain/review/reviewKind'

/** For `flag`, the workflow's branch: "1" passed, "2" rejected, "3" handled on site. A step may know only some. */
export function flag(decision: unknown, known = '123') {
  const code = String(decision ?? '')
  return code && known.includes(code) ? code : undefined
}
/** For `through`: the user's "2" for a failed repair goes out as "3", because there "2" means a rejected report. */
export const throughOfRepair = (through: unknown) => (through === '2' ? '3' : (through as string | undefined))

/** The questions of the upgraded generation; a batch asks the same. */
export const upgradedGroups = {
  review: (record: DangerRecord) => [
    'RECORD_TYPE_SH',
    'DANGER_RECORD_TYPE',
    ...gradeDicts(record),
    'DANGER_DEAL_TYPE',
    'DANGER_CHECK_CYCLE',
    'leader_message',
  ],
  closure: () => ['RECORD_TYPE_XQ', 'all_rectify', 'leader_message'],
  agreement: () => ['DANGER_AGREED_DISAGREED', 'ON_REPORT'],
}
const upgradedReview: Step = {
  title: '风险审核',
  groups: upgradedGroups.review,
  fields: ({ opinion }, { through }) => ({ opinion, flag: flag(through) }),
}
export const upgradedSteps: Record<string, Step> = {
  fxsh_simple: upgradedReview,
  wwsh_simple: upgradedReview,
  jsysb: {
    title: '风险审核',
    groups: upgradedGroups.agreement,
    fields: ({ opinion }, { through }) => ({ opinion, flag: flag(through, '12') }),
  },
  sbzrcl_simple: {
    title: '设备主人处理',
    needsPhoto: '消缺申请必须进行消缺拍照...',
    fields: ({ opinion }) => ({ opinion, allRectify: '1' }),
  },
  fxbhsh_simple: {
    title: '风险审核',
    groups: upgradedGroups.closure,
    optional: true,
    leftover: true,
    fields: ({ opinion, leftoverProblem, leftoverDate }, { throughXQ }) => ({
      opinion,
      rectifyRemark: opinion,
      leftoverProblem,
      leftoverDate,
      flag: flag(throughXQ, '12'),
    }),
  },
}

/** What a review of the first generation asks. */
const firstReview = (record: DangerRecord) => [
  'RECORD_TYPE_SH',
  'DANGER_RECORD_TYPE',
  ...gradeDicts(record),
  ...(String(record.dangerRecordType) === '2' ? ['DANGER_DEAL_TYPE'] : []),
  'DANGER_CHECK_CYCLE',
  'all_rectify',
  'DANGER_CHECK_TYPE',
]
/** All steps of the first generation. */
export const firstSteps: Record<string, Step> = {
  yjsh: {
    title: '风险审核',
    groups: firstReview,
    fields: ({ opinion }, { through }) => ({ riskOpinion: opinion, finishOpinion: opinion, flag: flag(through) }),
  },
  wwsh: {
    title: '风险审核',
    groups: firstReview,
    fields: ({ opinion }, { through }) => ({ riskOpinion: opinion, flag: flag(through) }),
  },
  fxcl: {
    title: '设备主人处理',
    needsPhoto: '消缺申请必须进行跟踪拍照...',
    fields: ({ opinion }) => ({
      riskOpinion: opinion,
      finishOpinion: opinion,
      inspectRemark: opinion,
      allRectify: '1',
    }),
  },
  xqes: {
    title: '风险审核',
    groups: () => ['RECORD_TYPE_XQ', 'leader_message', 'DANGER_CHECK_TYPE'],
    leftover: true,
    fields: ({ opinion, leftoverProblem, leftoverDate }, { through }) => ({
      riskOpinion: opinion,
      finishOpinion: opinion,
      rectifyRemark: opinion,
      leftoverProblem,
      leftoverDate,
      // a failed repair is "2" in `flag`, but "3" in `through`
      flag: flag(through, '12'),
      through: throughOfRepair(through),
    }),
  },
}

/**
 * The review of reported risks does not ask what was rectified or is left over. `fields` still returns these members,
 * and `omits` in `reviews.ts` removes them.
 */
const unrectified = (step: Step): Step => ({
  ...step,
  groups: step.groups && (record => step.groups!(record).filter(code => code !== 'all_rectify')),
  leftover: false,
})
export const reportedSteps = Object.fromEntries(
  Object.entries(firstSteps).map(([key, step]) => [key, unrectified(step)]),
)
