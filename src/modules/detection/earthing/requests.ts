import { uriText } from '@/core/decodedTwice'
import type { DictItem } from '@/core/dicts'
import { toast } from '@/core/feedback'
import { http, httpBare, toldAs } from '@/core/http'
import { towers } from '@/domain/local/towers'
import { dictionaries, membersOf, textOf } from '@/kit/form'
import { orOnPhone } from '@/kit/load'
import type { Detection } from '../frame/formTable'
import { storedRecord } from '../frame/storedRecord'
import type { Circuit } from '@/domain/detection/sameTower'
import { allPoints, corrected, judge, type Point, type Readings } from './judgement'

/** The corrected readings, and what the third row of a point shows, which is not saved. */
type PointRows = Record<`gauged${Point}2` | `note${Point}`, string>

/** A tower's earthing resistance. The first measurement makes the record; retrofit and acceptance write over it. */
export interface Earthing extends Detection, Readings, Partial<Circuit & PointRows> {
  officeId?: string
  officeName?: string
  towerTypeStr?: string
  instrument?: string
  instrumentStr?: string
  weather?: string
  unit?: string
  /** The terrain, from the tower's ledger; it is not saved. */
  dix?: string
  userId?: string
  /** The person in charge of the measurement, and his signature. */
  personId?: string
  personName?: string
  imagePath?: string
  createByIdStr?: string
  /** When the work began, and when it was measured. */
  createDate?: string
  examineTime?: string
  /** "0" passed, "1" failed. */
  gaugeflag?: string
  remarks?: string
  /** The last step that was done. */
  type?: Step
  /** How a retrofit or an acceptance has ended: "1" to be retrofitted again, "2" passed. */
  states?: string
  /** How it was retrofitted. */
  stantanceStates?: string
}
/** First measurement, retrofit, acceptance. */
export type Step = '1' | '2' | '3'

export const family = '/olvuDetectionClresistance'
export const earthingDict = dictionaries(
  async dictType => (await http<DictItem[]>({ method: 'get', url: `${family}/getDictByType`, params: { dictType } })).t,
  'earthing',
)

export const storedMeasurement = (id?: string) => storedRecord<Earthing>(`${family}/formForClresistance`, id)

/** The towers whose design value was last found in their download, as the ledger did not answer. */
const designedByPhone = new Set<string>()
export const isDesignOfPhone = (towerId = '') => designedByPhone.has(towerId)
/** The tower's design value; empty when the server has none. Without signal it is that of the downloaded tower. */
export const getSjdz = (towerId: string) =>
  orOnPhone(
    async () => {
      const body = await httpBare({ method: 'get', url: '/towerTaiZhang/getSjdz', params: { towerId }, quiet: true })
      designedByPhone.delete(towerId)
      return typeof body === 'object' ? '' : textOf(body)
    },
    async () => {
      designedByPhone.add(towerId)
      return (await towers.one({ id: towerId }))?.jd_dz || undefined
    },
  ).catch(toldAs(() => toast('设计电阻值获取失败，请手动填写')))
export const getTerrain = (id: string) =>
  orOnPhone(
    async () => {
      type TowerData = { bCTower?: { towerLandform?: string } } | undefined
      const { t } = await http<TowerData>({ method: 'post', url: '/appTowerModify/getTowerData', params: { id } })
      return t?.bCTower?.towerLandform ?? ''
    },
    async () => (await towers.one({ id }))?.tower_landform || undefined,
  )

/** What every step saves of its measurement; the server decodes these texts once more. */
export const measured = (record: Earthing) => ({
  ...membersOf(record, ['isSameTower', 'supperTowerId', 'supperTowerNo', 'supperLineId', 'createByIdStr']),
  ...membersOf(record, ['supperLineName', 'jjxs', 'remarks', ...allPoints.map(at => `gauged${at}` as const)], uriText),
  ...Object.fromEntries(allPoints.map(at => [`gauged${at}2`, corrected(record[`gauged${at}`], record.jjxs)])),
  gaugeflag: judge(record).gaugeflag,
})
