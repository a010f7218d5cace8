import { context } from '@/core/context'
import { dayText } from '@/core/dates'
import { loading, notice } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { weekStrip } from '@/kit/dates/weekStrip'
import { counted, listScreen, type ListScreen, serverPage } from '@/kit/list'
import { hasRole, projectScope, type SceneRef } from '../projectRoles'

/** What the lead of a scene reports on one day. */
export interface DayReport {
  id: string
  scanId: string
  dutyId: string
  userId: string
  deptId: string
  companyId: string
  /** How far the scene is. */
  scenePercent: string
  /** How far it was by this report. */
  dayPercent: string
  remarks: string
  nextDayPlan: string
  coordinateProblem: string
  /** Paths of photos, joined by commas. */
  startFiles: string
  endFiles: string
  startLngGps: string
  startLatGps: string
  endLngGps: string
  endLatGps: string
  startDTimeStr: string
  endDTimeStr: string
}
/** How far the scene was by a report. 0 is a figure too, and may come as a number. */
export const progressOf = ({ dayPercent, scenePercent }: Partial<DayReport>) =>
  `${[dayPercent, scenePercent].find(percent => (percent ?? '') !== '') ?? 0}%`

const listUrl = '/olvuJobRec/findDayReportPage'
const get = <T>(name: string, params: Record<string, string>) =>
  http<T>({ method: 'get', url: `/olvuJobRec/${name}`, params })
export const getReport = async (id: string) =>
  (await get<Partial<DayReport> | undefined>('getdayReportDetails', { id })).t
/** The scene's report of today. Status "1" says that there is none yet. */
export const getToday = ({ dutyId, id: scanId }: SceneRef) =>
  get<Pick<DayReport, 'id'> | undefined>('toDayReport', { dutyId, scanId })
/** The id of the scene's report of an earlier day. */
export async function reportOf({ id: scanId }: SceneRef, day: string) {
  const params = { scanId, pageNo: 1, pageSize: 200 }
  const { t } = await http<{ list?: DayReport[] } | undefined>({ method: 'post', url: listUrl, params })
  return asList(t?.list).find(({ startDTimeStr }) => startDTimeStr && dayText(startDTimeStr) === day)?.id
}

/** The reports of a scene. The server shows all of them, whichever day is chosen. */
export function olvuJobDayReportList1Ctrl({ item: scene }: { item: SceneRef }): ListScreen<DayReport> {
  async function addDayReport() {
    const answer = await loading(() => getToday(scene))
    if (ok(answer, '1')) goto('addDayReport', { item: scene })
    else if (answer.t?.id) goto('modifyDayReport', { item: answer.t.id, scene })
    else void notice(refusalText(answer) || '没有查到今天的上报，请稍后重试')
  }
  return listScreen({
    title: '每日上报列表',
    period: weekStrip({ today: 'last', note: '列表含全部日期' }),
    async pages({ pageNo }) {
      const scope = projectScope('userId')
      if (!scope) return []
      const params = { scanId: scene.id, ...scope }
      return serverPage(pageNo, { method: 'post', url: listUrl, params, success: null, paging: counted(12) })
    },
    row: report => ({
      title: report.remarks || '未填写内容',
      right: progressOf(report),
      lines: [
        report.nextDayPlan && `次日计划：${report.nextDayPlan}`,
        spokenTime(dayText(report.startDTimeStr || report.endDTimeStr)),
      ],
    }),
    open: ({ id }) =>
      hasRole('xcsb') ? goto('modifyDayReport', { item: id, scene }) : goto('dayReportDetails', { item: id }),
    buttons: () => [{ label: '新增上报', look: 'main', run: addDayReport }],
  })
}

/** The members by which a new report names the user. */
export const reporter = () => {
  const { id: userId, deptId = '', companyId = '' } = context.user
  return { userId, deptId, companyId }
}
