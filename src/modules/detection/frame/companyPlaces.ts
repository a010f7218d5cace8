import { context } from '@/core/context'
import { uriText } from '@/core/decodedTwice'
import { notice } from '@/core/feedback'
import { type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { askLines, linesFrom, lineTowers } from '@/domain/pick/lineTower'
import { personField, stationItems } from '@/domain/pick/staff'
import type { Tower } from '@/domain/towers/records'
import type { Condition } from '@/kit/filter/listFilter'
import { unrefused } from '@/kit/load'

// The earthing, infrared, X-ray and three-crossing screens choose among all lines of the company, with no grade first.

const usualLines = '/olvuDetectionClresistance/chooseLineCompany'
const linesOf = async (url: string, params?: Params) =>
  (await askLines({ method: 'get', url, params: { companyId: context.user.companyId, ...params } })) ?? []
const towersOfCompany = '/olvuDetectionClresistance/chooseTowerCompany'
const towersOf = async (lineId: string) =>
  asList(await unrefused<Tower[]>({ method: 'get', url: towersOfCompany, params: { lineId } }))
/** The company's lines and their towers, for the `placeFields` of a form. */
export const companyPlaces = (url = usualLines) => ({
  lines: () => linesFrom(url, { companyId: context.user.companyId }),
  towers: lineTowers(towersOfCompany),
})

interface LineSearch {
  url?: string
  /** Only lines of the chosen grade are offered, and another grade empties the line. */
  byGrade?: boolean
}
/** Grade and line. */
export const lineConditions = ({ url = usualLines, byGrade }: LineSearch): Condition[] => [
  {
    key: 'voltageGrade',
    label: '电压等级',
    dict: 'VOLTAGE_GRADE',
    empties: byGrade ? ['lineId', 'lineName', 'towerId', 'towerNo'] : [],
  },
  lineSearch,
  {
    key: 'lineId',
    labelKey: 'lineName',
    label: '线路',
    title: '选择线路',
    empties: ['towerId', 'towerNo'],
    offers: ({ lineNameValue, voltageGrade }) =>
      linesOf(url, { lineName: uriText(lineNameValue), voltageGrade: (byGrade && voltageGrade) || null }),
  },
]
export const lineSearch: Condition = {
  key: 'lineNameValue',
  label: '线路名称',
  placeholder: '缩小可选线路的范围',
  helps: true,
}

export const towerCondition = (listedBy: 'towerNo' | 'towerName', noticeMs?: number): Condition => ({
  key: 'towerId',
  labelKey: 'towerNo',
  label: '杆塔',
  title: '杆塔选择',
  async offers({ lineId }) {
    if (!lineId) return void notice('请先选线路！', noticeMs)
    return (await towersOf(lineId)).map(({ id, towerNo = '', ...tower }) => ({
      value: id,
      label: (listedBy === 'towerName' && tower.towerName) || towerNo,
      also: { towerNo },
    }))
  },
})

/** A work team and one of its people, whom the request calls `param`. */
export const teamConditions = (param: string, noticeMs?: number): Condition[] => [
  { key: 'officeId', label: '班组', title: '选择班组', offers: stationItems, empties: ['userId', 'userName'] },
  {
    param,
    ...personField<Record<string, string>>({
      key: 'userId',
      labelKey: 'userName',
      label: '人员',
      title: '选择人员',
      station: ({ officeId }) => officeId,
      noticeMs,
    }),
  },
]
