/*
 * Draws for each unit a total, the part of it that was reached or passed, and the rate. One loader
 * serves three subjects on two levels: the chosen entry of the table supplies the path, the names
 * of the members to read and the labels to show. A new subject thus needs an entry there, and the
 * loader stays as it is.
 */
import { axisChart } from '@/kit/chart/charts'
import { reportScreen } from '@/kit/report/reportScreen'
import { askFigures } from '../askFigures'
import { statisticsDays } from '../periods'
import type { Figure } from '../reports/shared'
import { each, gradeFilter, type Level } from './shared'

/** What can be counted. `members` are names in the answers, `labels` what the chart calls them. */
const subjects = {
  jiance: {
    title: '检测合格率',
    city: '/dishi/statisticsDeptKpi',
    province: '/province/statisticsCompanyKpi',
    members: { sum: 'allQualified', names: 'companyNameList', total: 'companyCount', done: 'companyQuaCount' },
    labels: { sum: '合格总数', total: { city: '总检测数', province: '检测数' }, done: '合格' },
  },
  line: {
    title: '线路到位率',
    city: '/dishi/getDeptLineTourData',
    province: '/province/getCompanyLineTourData',
    members: { sum: 'provinceLineCount', names: 'nameList', total: 'lineCount', done: 'lineArvCount' },
    labels: { sum: '线路总数', total: { city: '总线路数', province: '总线路数' }, done: '到位' },
  },
  tower: {
    title: '杆塔到位率',
    city: '/dishi/getDeptTowerTourData',
    province: '/province/getCompanyTowerTourData',
    members: { sum: 'provinceTowerCount', names: 'nameList', total: 'towerCount', done: 'towerArvCount' },
    shareOf: '到位率按全部杆塔计算',
    labels: { sum: '杆塔总数', total: { city: '总杆塔数', province: '总杆塔数' }, done: '到位' },
  },
} as const
/**
 * The union over all subjects. `Body` therefore has the members of every subject, though the
 * loader reads only those of its own.
 */
type Members = (typeof subjects)[keyof typeof subjects]['members']
type Body = Record<Members['sum'], Figure> &
  Record<Members['names'], string[]> & { countList: Record<Members['total' | 'done'], Figure>[]; rateList: Figure[] }

/** How many lines or towers were reached in each unit, or how many detections passed. */
export function tourStatCtrl({ of, level }: { of: keyof typeof subjects; level: Level }) {
  const subject = subjects[of]
  const { title, members, labels } = subject
  // Only the towers have this note, so the type checker demands the `in` test before it is read.
  const shareOf = 'shareOf' in subject ? subject.shareOf : undefined
  // On 2026-05-17 the province's detections start on 2026-01-01, the others on 2026-05-01.
  const period = statisticsDays({ since: of === 'jiance' && level === 'province' ? 'year' : 'month' })
  const grade = gradeFilter(level)
  async function load() {
    const params = { startDateStr: period.from, endDateStr: period.to, ...grade.params() }
    // The level is a key of the subject, and below it also picks the label of the total.
    const answer = await askFigures<Body>(subject[level], params)
    // For lines, {lineCount: 4, lineArvCount: 3} with a rate of 75 draws 4, 3 and 75 under "总线路数",
    // "到位数" and "到位率". The rate is taken from the answer and not worked out here.
    const series = [
      { name: labels.total[level], data: each(answer.countList, members.total), color: '#4198cd' },
      { name: `${labels.done}数`, data: each(answer.countList, members.done), color: '#58bd85' },
      { name: `${labels.done}率`, data: answer.rateList, color: '#58bd85', rate: `${labels.done}/总数` },
    ]
    return {
      shareOf,
      summary: [[labels.sum, answer[members.sum]] as const],
      charts: [axisChart({ names: answer[members.names], series, tools: true })],
    }
  }
  // A picked day or grade changes nothing on the screen until the user searches.
  return reportScreen({ title, period, loadsOn: 'search', views: [{ choosers: grade.choosers, load }] })
}
