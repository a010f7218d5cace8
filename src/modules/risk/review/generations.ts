import { parameterForURL } from '@/core/helpers'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { getPosition } from '@/core/position'
import type { Library } from '@/kit/danger/classification'
import type { DangerRecord } from '@/kit/danger/dangerRecord'
import type { Classification, Part } from '@/kit/danger/riskLibrary'
import type { Selector } from '@/kit/danger/listTies'
import { firstSteps, type Step, upgradedSteps } from './steps'

/** One past step of a record's workflow. */
export interface Flow {
  /** Who acted. */
  current?: string
  currentNode?: string
  nextNode?: string
  remark?: string
  endTime?: string
}

/** How a generation of review screens speaks to its server, and which steps it knows. */
export interface Generation {
  load: (id: string) => Promise<DangerRecord>
  history: (record: DangerRecord) => Flow[] | Promise<Flow[]>
  /** The latest step comes first. */
  latestFirst?: boolean
  /** Names the step that the record is in; "ybh" is the end. */
  step: (record: DangerRecord) => string | undefined
  /** Who may decide that step, by the role's name, and what the deed is called. */
  actor: (record: DangerRecord, step?: string) => { role?: string; deed: '审核' | '消缺' }
  steps: Record<string, Step>
  save: string
  /** Questions whose answer this server knows by another name. */
  members?: Record<string, string>
  /** Members that this screen's server does not take. */
  omits?: readonly string[]
  selector: Selector
  /** The lines in the watermark of a repair's photos. */
  mark: (record: DangerRecord) => string[]
  /** A repair is proved by fresh photos alone. */
  freshOnly?: boolean
  /** Who reviews may add photos of the repair too, not only who repairs. */
  reviewersAdd?: boolean
  /** The lists that a decision takes the record out of. */
  serves: readonly number[]
  /** The server keeps a to-do list that has to be told. */
  backlog?: boolean
  /** Tracking records carry a grade and fences. */
  marksTracking?: boolean
  /** Asks whether the tower carries a second circuit. */
  twinTower?: boolean
  /** Who decides may also put the reporter's photos right, and share the record. */
  corrects?: boolean
  library: Library
  parts: readonly Part[]
  /** The reviewer corrects the reporter's classification, in place of giving one of his own. */
  classified?: (record: DangerRecord) => Classification
}

const upgraded: Generation = {
  async load(id) {
    const { lontitude: longitude, latitude } = await getPosition()
    const params = { longitude, latitude, id }
    return (await http<DangerRecord>({ method: 'get', url: '/dangerUpgrades/getDangerDetail', params })).t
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
  selector: 'deleteUpgradesItem_type',
  serves: [1, 2, 3, 4, 5, 6, 8],
  mark: () => [],
  marksTracking: true,
  corrects: true,
  library: 'upgraded',
  parts: ['sdss', 'sblx', 'sdsb', 'sbbj'],
  classified: ({ sdss, sblx, sdsb, sbbj, sdssstr, sblxstr, sdsbstr, sbbjstr }) => ({
    sdss_value: sdss,
    sblx_value: sblx,
    sdsb_value: sdsb,
    sbbj_value: sbbj,
    sdss_value_str: sdssstr,
    sblx_value_str: sblxstr,
    sdsb_value_str: sdsbstr,
    sbbj_value_str: sbbjstr,
  }),
}

const first: Generation = {
  async load(id) {
    return (await http<DangerRecord>({ method: 'get', url: '/user/getDangerDetail', params: { id } })).t
  },
  history: record => asList(record.flowList),
  step({ task }) {
    if (!task?.formKey) return task?.taskDefinitionKey
    // "form,path?roleType=yjsh"
    const [, ...path] = String(task.formKey).split(',')
    return parameterForURL(path.join(','), 'roleType')
  },
  actor({ task }, step) {
    if (step === 'ybh') return { deed: '审核' }
    if (task?.candidate === 'bbz') return { role: 'bbz', deed: '消缺' }
    return { role: task?.description === 'ybh' ? undefined : task?.candidate, deed: '审核' }
  },
  steps: firstSteps,
  save: '/user/updateDangerRecord',
  selector: 'deleteItem_type',
  serves: [3, 4, 5, 6],
  mark({ towerName = '', sdssStr, sbbjStr, fxlxStr }) {
    const inBrackets = (text?: string) => (text ? `(${text})` : '')
    return [towerName + inBrackets(sdssStr), (sbbjStr ?? '') + inBrackets(fxlxStr)]
  },
  freshOnly: true,
  reviewersAdd: true,
  twinTower: true,
  backlog: true,
  library: 'first',
  parts: ['sdss', 'sblx', 'sbbj', 'fxlx', 'fxbx'],
}

export const reviews = {
  upgraded,
  first,
  /** The review of reported risks sends less, and belongs to other lists. */
  reported: {
    ...first,
    omits: ['inspectRemark', 'allRectify', 'rectifyRemark', 'leftoverProblem', 'leftoverDate'],
    serves: [1, 2],
  },
} satisfies Record<string, Generation>
