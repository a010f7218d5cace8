import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { getPosition, type Position } from '@/core/position'
import { classifiedAs } from '@/domain/classification/classification'
import { type DangerRecord, type Flow, stepInForm } from '@/domain/danger/dangerRecord'
import type { ReviewKind } from '@/domain/review/reviewKind'
import { unrefused } from '@/kit/load'
import { firstSteps, reportedSteps, upgradedSteps } from './steps'

/**
 * Where the phone was when the record was opened. Right before a decision the record is read again, which must not wait
 * for a new position.
 */
let opened: { id: string; at: Position } | undefined

const upgraded: ReviewKind = {
  async load(id, again) {
    if (!again || opened?.id !== id) opened = { id, at: await getPosition({ approximate: true }) }
    const { lontitude: longitude, latitude } = opened.at
    const params = { longitude, latitude, id }
    return unrefused<DangerRecord>({ method: 'get', url: '/dangerUpgrades/getDangerDetail', params })
  },
  async history({ id }) {
    const answer = await http<Flow[]>({ method: 'get', url: '/dangerUpgrades/findFlowList', params: { id } })
    return ok(answer, '0') ? asList(answer.t) : []
  },
  latestFirst: true,
  step: record => record.taskDefinitionKey,
  actor({ task }, step) {
    if (step === 'sbzrcl_simple') return { role: 'fxcly', deed: '消缺' }
    return { role: task?.description === 'ybh' ? undefined : task?.description, deed: '审核' }
  },
  steps: upgradedSteps,
  save: '/dangerUpgrades/updateDangerRecord',
  members: { RECORD_TYPE_XQ: 'throughXQ' },
  mark: () => [],
  // a tracking record has a grade and the protective fences
  marksTracking: true,
  // the reviewer may add and delete photos of the report
  corrects: true,
  longest: { description: 100, tracking: 100 },
  library: 'upgraded',
  parts: ['sdss', 'sblx', 'sdsb', 'sbbj'],
  classified: record => classifiedAs(record, upgraded.parts),
}

const first: ReviewKind = {
  load: id => unrefused<DangerRecord>({ method: 'get', url: '/user/getDangerDetail', params: { id } }),
  history: record => asList(record.flowList),
  step: stepInForm,
  actor({ task }, step) {
    if (step === 'ybh') return { deed: '审核' }
    if (task?.candidate === 'bbz') return { role: 'bbz', deed: '消缺' }
    return { role: task?.description === 'ybh' ? undefined : task?.candidate, deed: '审核' }
  },
  steps: firstSteps,
  save: '/user/updateDangerRecord',
  mark({ towerName = '', sdssStr, sbbjStr, fxlxStr }) {
    const inBrackets = (text?: string) => (text ? `(${text})` : '')
    return [towerName + inBrackets(sdssStr), (sbbjStr ?? '') + inBrackets(fxlxStr)]
  },
  // photos of a repair come from the camera, not from the gallery, and reviewers may add some too
  freshOnly: true,
  reviewersAdd: true,
  // the page says whether the tower carries a second circuit
  twinTower: true,
  longest: { opinion: 100, tracking: 100 },
  // a decision lowers the user's to-do counts on the server
  backlog: true,
  library: 'first',
  parts: ['sdss', 'sblx', 'sbbj', 'fxlx', 'fxbx'],
}

export const reviews = {
  upgraded,
  first,
  /** The review of reported risks sends less. */
  reported: {
    ...first,
    steps: reportedSteps,
    omits: ['inspectRemark', 'allRectify', 'rectifyRemark', 'leftoverProblem', 'leftoverDate'],
  },
} satisfies Record<string, ReviewKind>
