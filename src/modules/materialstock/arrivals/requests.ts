import { context } from '@/core/context'
import { timeText } from '@/core/dates'
import { loading } from '@/core/feedback'
import { http, type Params } from '@/core/http'
import { refusedInWords } from '@/core/refusals'
import { storePage } from '@/domain/material/answers'
import { type MaterialRecord, payloadOf, refuseLabel, scanLabel } from '@/domain/material/labels'
import type { TreeMaterial } from '@/domain/material/tree'
import { itemOf } from '../labels/recognition'
import { counted } from '@/kit/list'

export const post = (url: string, params?: Params, timeout = 5000) =>
  ({ method: 'post', url, params, timeout }) as const

/** The pictures of these records lie beside the application server, not on the static one. */
export function pictureOf(path?: string) {
  if (!path || /^(https?|data):/.test(path)) return path
  return `${context.serverUrl.replace('App', '')}/${path.replace(/^\//, '')}`
}

/** An item with the number of its label. */
export type ScannedItem = MaterialRecord & { mdName?: string }
/** Lets the user scan an item; nothing when he gave up, or was told that no item has the label. */
export async function scanItem(): Promise<ScannedItem | undefined> {
  const label = await scanLabel()
  if (!label) return
  const item = await loading(() => itemOf(label.id))
  return item ? { ...item, mdName: label.number } : refuseLabel('无对应物资')
}

type Count = number | string
/** The sampling inspection of one delivery. */
export interface Arrival {
  id?: string
  /** The code of the quality standard. */
  mCode?: string
  /** The supplier. */
  gsyId?: string
  materialInfo?: TreeMaterial
  /** Who handles the delivery for the supplier. */
  leader?: string
  /** How many were delivered. */
  rNum?: Count
  /** How many of those were looked at. */
  pNum?: Count
  /** How many of those have passed. */
  aNum?: Count
  jcResult?: string
  /** What is to be done about those that failed. */
  mah?: string
  /** Who has made the record. */
  operater?: { id: string; name?: string }
  /** "01" and "02" while it waits for its signatures, "11" when it is accepted. */
  pFlag?: string
  createDate?: string | number
  /** The time of the inspection. */
  otime?: string | number
  /** In lists the numbers above may come under these names. */
  rnum?: Count
  pnum?: Count
  anum?: Count
  /** Only shown: the supplier's name, and the signatures of inspector and department head. */
  gysName?: string
  signPath?: string
  signPath1?: string
  /** Added by the list: the user has made the record. */
  wzzgFlag?: boolean
  /** Added by the list when it opens the form. */
  bjFlag?: false
}
/** The states of a record that waits for a signature. The server wants them in quotes. */
export const pending = "'01','02'"
/** The inspections that the user has made; the department head sees everybody's. */
export const arrivalPage = (pageNo: number, pFlag: string) =>
  storePage<Arrival>(pageNo, {
    ...post(
      '/Material/getDhysList',
      { operaterId: isDepartmentHead() ? undefined : context.user.id, pFlag },
      pageNo === 1 ? 5000 : 15_000,
    ),
    paging: counted(5),
  })
const states: Record<string, { text: string; tone: 'good' | 'warn' } | undefined> = {
  '01': { text: '待检验员签名', tone: 'warn' },
  '02': { text: '待主管签名', tone: 'warn' },
  '11': { text: '已验收', tone: 'good' },
}
export const stateOf = ({ pFlag = '' }: Arrival) => states[pFlag] ?? { text: '待验收', tone: 'warn' as const }
/** Nothing when the server refuses. Its success status is not known, and a refusal may stand in place of the record. */
export async function infoDhys(id: string) {
  const answer = await http<Arrival | string | undefined>(post('/Material/infoDhys', { id }))
  return typeof answer.t === 'string' || refusedInWords(answer) ? undefined : answer.t
}
/** What the inspector and the department head read. */
export const inspected = (arrival: Arrival) =>
  [
    ['物资名称', arrival.materialInfo?.materialName],
    ['规格型号', arrival.materialInfo?.specification],
    ['质量标准代号', arrival.mCode],
    ['进货厂家', arrival.gysName],
    ['来货经办人', arrival.leader],
    ['交货量', arrival.rNum ?? arrival.rnum],
    ['抽签数', arrival.pNum ?? arrival.pnum],
    ['合格数', arrival.aNum ?? arrival.anum],
    ['检验记录', arrival.jcResult],
    ['处理意见', arrival.mah],
    ['检验时间', arrival.otime && timeText(arrival.otime)],
    ['检验员', arrival.operater?.name],
  ] as const
export const countsOf = ({ rnum, pnum, anum, rNum = rnum, pNum = pnum, aNum = anum }: Arrival) =>
  `交货 ${rNum ?? '-'}　抽签 ${pNum ?? '-'}　合格 ${aNum ?? '-'}`
/** The delivery in a line, for who signs it without its details. */
export const summaryOf = (arrival: Arrival) =>
  `${arrival.materialInfo?.materialName ?? arrival.mCode ?? ''}　${countsOf(arrival)}`.trim()
/** What nobody signs unseen: with it, whether a head has signed already, as there may be several. */
export const signedAs = (arrival: Arrival) => [inspected(arrival), arrival.signPath1, arrival.pFlag === '11']
export const isMine = ({ operater }: Arrival) => operater?.id === context.user.id
export const isDepartmentHead = () => context.user.roleEname === 'wzbmzg'

export interface Person {
  id: string
  name?: string
}
/** The appraisal of a damaged item. */
export interface Damage {
  id?: string
  /** Its step: "01" the application, "02" the technical appraisal, "03" the branch manager's opinion. */
  pFlag?: string
  materialInfo?: ScannedItem
  mCId?: string
  /** The cause of the damage. */
  shResult?: string
  officeLeader?: Person
  expertOpinion?: string
  damageHandle?: string
  leader?: Person
  leaderOpinion?: string
  /** Only shown: the signatures of the three steps. */
  applicantSignPath?: string
  officeLeaderSignPath?: string
  leaderSignPath?: string
}
/** The appraisals that wait for the user's step. */
export const waitingDamages = () => post('/Material/getDamageHandleList', { userId: context.user.id, sFlag: '01' })
/** An appraisal as it stands now; without an id a new one. */
export const damageDetail = async (id?: string) =>
  payloadOf(await http<Damage>(post('/Material/getDamageHandleDetail', { id, userId: context.user.id })))
export const damageSteps: Record<string, string | undefined> = { '01': '损毁申请', '02': '技术鉴定', '03': '经理意见' }
