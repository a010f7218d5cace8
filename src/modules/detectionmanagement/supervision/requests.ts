import { context } from '@/core/context'
import { http, httpBare, ok } from '@/core/http'
import { asList } from '@/core/locals'
import type { Position } from '@/core/position'
import { type Page, type PageRequest, type Refusal, serverPage, whileFull } from '@/kit/list'
import { onServer } from '@/kit/record/storedFiles'

type Code = string | number
interface OfPlanType {
  /** 1 a regular detection; any other, a repeated one. */
  planType?: Code
}
export const isRegular = ({ planType }: OfPlanType) => String(planType) === '1'

/** The detections of one project that somebody is to make on one day. */
export interface DayPlan extends OfPlanType {
  id: string
  name?: string
  /** Its department. */
  companyName?: string
  workDateStr?: string
  projectName?: string
  detectionType?: string
  planTypeName?: string
  /** How many towers it has, and how many of them are done. */
  towerNumbers?: Code
  yxsTowerNums?: Code
}
export interface PlanTower extends OfPlanType, Pick<DayPlan, 'projectName' | 'detectionType'> {
  id: string
  towerId: string
  towerName: string
  lineId?: string
  planDayId: string
  projectId?: string
  firstMonthId?: string
  /** "1": it has a record that was saved, but not submitted. */
  status?: Code
  patrolRecordId?: string
}
export interface Parameter {
  id: string
  parameterName: string
  /** "5" a number that is typed. */
  parameterType?: Code
  parameterUnit?: string
  isRequired?: Code
  paramlValueList?: { name: string; pvalue: Code }[]
  parametersValue?: string
  parametersValueStr?: string
}
/** Another circuit on the same structure. */
export interface SameTower {
  towerId?: string
  towerName?: string
  mainFlag?: Code
}

type Place = Pick<PlanTower, 'towerId' | 'planType' | 'planDayId' | 'firstMonthId'>
/** A detection at one tower. */
export interface PatrolRecord extends Place, Pick<PlanTower, 'projectId' | 'lineId' | 'towerName'> {
  id: string
  instructions?: string
  detectionResult?: Code
  currentPosition?: string
  detectionUser?: string
  detectionTime?: string
  /** "1" saved, "2" submitted. */
  status: '1' | '2'
}
export interface SentRecord extends PatrolRecord {
  ttshList: SameTower[]
  /** "1" the server has this record already. */
  jixuFlag: '1' | ''
  parametersList: Parameter[]
}
export interface StoredRecord extends PatrolRecord {
  patrolFileList?: { id: string; filePath: string }[]
  parametRecordList?: {
    parameterType?: Code
    parameterName: string
    parameterValue?: Code
    parameterValueStr?: string
  }[]
}
export const photoAddress = (filePath = '') => onServer(filePath.replace('\\', '/'))

/** A status other than "1" can also mean that the list has ended: it is a refusal only if the server says why. */
async function pageOf<R>(pageNo: number, what: Omit<PageRequest<R>, 'success'>): Promise<Page<R> | Refusal> {
  const page = await serverPage<R>(pageNo, { ...what, success: '1' })
  return 'refused' in page && !page.refused ? { rows: [], more: false } : page
}
/** `status` "1" asks for what is still to be done, "2" for what is done. */
export const plansPage = (pageNo: number, status: string) =>
  pageOf<DayPlan>(pageNo, {
    method: 'get',
    url: '/jsjdPlanDay/jsjdDayPlanList',
    params: { userId: context.user.id, status },
    paging: whileFull(10, { names: ['pageNo'] }),
  })
/** The towers of a page that is not the last one. */
export const fullPage = 10
export async function towersPage(pageNo: number, { id, planType }: DayPlan, status: string, near: Position) {
  const page = await pageOf<PlanTower>(pageNo, {
    method: 'post',
    url: '/jsjdPlanDay/getJsjdTowerPatrolList',
    // the server takes the GPS position under these names
    params: { longitudeBaidu: near.lontitude, latitudeBaidu: near.latitude, planDayId: id, planType, status },
    // four hours: as good as no limit
    timeout: 15_000_000,
    paging: whileFull(fullPage, { names: ['currentPage', 'pageNum'] }),
  })
  // with any other number of rows, these are the last ones or all of them: some servers do not page
  return 'refused' in page ? page : { ...page, more: page.rows.length === fullPage }
}

export const checkDistance = (objId: string, { lontitude, latitude }: Position) =>
  http({ method: 'get', url: '/jsjdPlanDay/checkJsjdDistanceFromTower', params: { objId, lontitude, latitude } })

/** The name of what is entered for a tower of a plan, until it is sent. */
export const detectionDraft = ({ planDayId, towerId }: Pick<Place, 'planDayId' | 'towerId'>) =>
  `jsjd_${planDayId}_${towerId}`
export async function getTtshTower({ towerId, planType, planDayId, firstMonthId }: Place) {
  const params = { towerId, planType, planDayId, firstMonthId }
  const entries = await httpBare<SameTower[]>({ method: 'post', url: '/jsjdPlanDay/getTtshTower', params })
  return asList(entries).filter(entry => entry?.towerId)
}

/** The request that returns a record with its photos. */
export const recordDetails = (id: string) =>
  ({ method: 'post', url: '/jsjdPlanDay/jsjdDayPatrolDetails', params: { id } }) as const
/** A record that has been saved; nothing when the server gives none. */
export async function savedRecord(id: string, quiet = false) {
  const answer = await http<StoredRecord | undefined>({ ...recordDetails(id), quiet })
  return ok(answer, '1') ? answer.t : undefined
}
