import { context, isProvincial } from '@/core/context'
import { choose } from '@/core/feedback'
import { serverPage } from '@/kit/list/serverPage'
import type { Position } from '@/core/position'
import { goto, type StateTaking } from '@/core/screens'
import { gradeNamed } from '@/domain/danger/grades'
import type { CheckInTarget, PatrolEntry } from '@/domain/visit/target'
import { type Tower, towerText, towerTitle, withoutPlace } from './records'

/** An open defect or hazard of a tower. */
export interface Problem {
  id: string
  lineName?: string
  towerNo?: string
  defectLevels?: string | number
  defectContent?: string
  hazardLevel?: string | number
  hazardDescription?: string
  /** Added by the client: the description without the line and tower that it begins with. */
  showContent?: string
}
/** A tower near the user. Each server names its line in another way: see `lineOf`. */
export interface NearbyTower extends PatrolEntry {
  defectCount?: number | string
  hiddenDangerCount?: number | string
  /** Detections that are overdue, and those that soon will be. */
  expireCount?: number | string
  overdueCount?: number | string
  bemrDefectRecordList?: Problem[]
  bemrHazardRecordList?: Problem[]
}

interface Lookup {
  /** With the open defects, hazards and detection warnings of each tower. */
  problems?: boolean
  /** For the home, which shows the first few. */
  home?: boolean
}
/** The towers near a position, in the server's order, as the page of a list. */
export function nearbyTowers(
  { lontitude, latitude }: Pick<Position, 'lontitude' | 'latitude'>,
  { problems, home }: Lookup = {},
) {
  // the servers take the GPS position under these names
  const params = {
    opuserid: context.user.id,
    longitudeBaidu: lontitude,
    latitudeBaidu: latitude,
    indexFlag: home ? 1 : undefined,
  }
  const cloud = isProvincial() && (problems || home)
  const path = cloud
    ? { plain: '/base/app/chooseTowerForIndex', problems: '/base/app/chooseTowerForIndexTwo' }
    : { plain: '/xunshi/chooseTowerForIndex', problems: '/xunshi/chooseTowerForIndexTwo' }
  return serverPage<NearbyTower>(1, {
    method: 'get',
    server: cloud ? 'cloud' : 'main',
    url: problems ? path.problems : path.plain,
    params,
    timeout: home && !cloud ? undefined : 5000,
    success: '0',
    took: (_, towers) => towers.forEach(shortenProblems),
  })
}
function shortenProblems(tower: NearbyTower) {
  for (const problem of [...(tower.bemrDefectRecordList ?? []), ...(tower.bemrHazardRecordList ?? [])]) {
    const text = problem.defectContent ?? problem.hazardDescription
    if (text) problem.showContent = withoutPlace(text, towerText(problem))
  }
}

/** The line of a tower near the user. The main server nests its name, the cloud has it in `lineName`. */
export const lineOf = (tower: Pick<Tower, 'basCSection' | 'lineId' | 'lineName'>) => ({
  lineId: tower.basCSection?.basCLine?.xlid ?? tower.lineId,
  lineName: (isProvincial() ? undefined : tower.basCSection?.basCLine?.lineName) ?? tower.lineName,
})

export const nearTitle = (tower: NearbyTower) => towerTitle({ ...tower, ...lineOf(tower) })
/** A report is about a tower, not about a channel; a province has its own way to it. */
export const canReport = ({ objType }: NearbyTower) => !isProvincial() && String(objType) !== '2'

const defectNames = ['', '一般缺陷', '严重缺陷', '危急缺陷']
const hazardNames = ['', '一级隐患', '二级隐患', '三级隐患']
const longestText = 18
/** What a tower's card lists: hazards first, each with its grade, its text, and the screen it opens. */
export function problemsOf(tower: NearbyTower) {
  function row(problem: Problem, gradeName: string, state: StateTaking<{ item: Problem }>) {
    const isDescribed = problem.defectContent || problem.hazardDescription
    const text = isDescribed ? (problem.showContent ?? '') : '暂无描述'
    return {
      grade: gradeNamed(gradeName),
      text: text.slice(0, longestText),
      open: () => goto(state, { item: problem }),
    }
  }
  const hazards = Number(tower.hiddenDangerCount) ? (tower.bemrHazardRecordList ?? []) : []
  const defects = Number(tower.defectCount) ? (tower.bemrDefectRecordList ?? []) : []
  return [
    ...hazards.map(hazard => row(hazard, hazardNames[Number(hazard.hazardLevel)] ?? '', 'hazardMyDetail')),
    ...defects.map(defect => row(defect, defectNames[Number(defect.defectLevels)] || '其他缺陷', 'defectMyDetail')),
  ]
}

/** Opens the detection warnings of a tower. */
export function gojcWarningDetail(yjLineId?: string, yjTowerNo?: string) {
  goto('jcWarningDetail', { jc_month: '', yjLineId, yjTowerNo })
}

/** Asks what was found at a tower and opens the report for it. */
export async function gotoDefectReport(tower: NearbyTower, title = '选择上报类型！') {
  const { lineId, lineName } = lineOf(tower)
  const index = await choose(title, [{ text: '缺陷' }, { text: '隐患' }])
  if (index === undefined) return
  // "2": found on foot, not from the air or by image recognition
  goto(index ? 'dangerReport' : 'defectReport', { item: { ...tower, lineId, lineName, foundWay: '2' } })
}

/** Hands a tower to the check-in. */
export function gotoQianDao(tower: CheckInTarget) {
  goto('qianDao', { qianDaoTowerParams: Object.assign(tower, { richang_type: tower.major }) })
}
