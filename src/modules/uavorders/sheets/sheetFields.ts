import { context } from '@/core/context'
import { choose, openPopup } from '@/core/feedback'
import type { Field } from '@/kit/form'
import { pickOne } from '@/kit/pick/pickRows'
import { changeRows } from '@/kit/list'
import { factsOfJob, type Job, jobLinesPage, jobTicketLists, type Sheet } from './requests'

const weathers = ['晴天', '阴天', '多云', '小雨', '中雨', '大雨', '雷阵雨', '雪']
async function showSky() {
  const buttons = weathers.map(text => ({ text }))
  const at = await choose('选择天气', buttons, '离开')
  return at === undefined ? undefined : { weatherInfo: weathers[at] }
}

const pickJob = () =>
  pickOne<Job>({
    title: '选择任务单',
    placeholder: '输入任务单编号查找',
    async pages(_, text) {
      return changeRows(await jobTicketLists(text), rows => rows.filter(job => job.jobCode.includes(text)))
    },
    label: job => job.workContent || job.jobCode,
    note: job => job.jobCode,
  })
/** Empty without a tower: the field would look filled in. */
export const summaryOf = ({ checkTowerIds: { length } }: Pick<Sheet, 'checkTowerIds'>) =>
  length ? `已选择${length}个杆塔` : ''
/**
 * What stands for the line's name. A colleague may have added towers since the user has chosen his. A server that keeps their
 * number alone lists none.
 */
export const towersNamed = (sheet: Sheet) => (sheet.lineName.startsWith('已选择') && summaryOf(sheet)) || sheet.lineName
async function chooseTowers(sheet: Sheet, jobCode: string) {
  // each tick has gone into the sheet, however the choice is closed
  const confirmed = await openPopup(() => import('./TowerSheet.vue'), { sheet, jobCode })
  return confirmed ? { lineName: summaryOf(sheet) } : undefined
}
async function chooseJob(sheet: Sheet) {
  const job = await pickJob()
  return job && chooseTowers(sheet, job.jobCode)
}

/** No page draws this field. When a draft comes back its `changed` runs, and asks again who leads the job. */
export const jobOfSheet: Field<Sheet> = {
  key: 'planJobId',
  label: '任务单',
  async changed(sheet) {
    const page = await jobLinesPage(1, sheet.jobCode, '')
    if (page.rows?.[0]) Object.assign(sheet, factsOfJob(page.rows[0]))
  },
}

/** The parts of the form; `recordCode` returns the sheet's number. */
export function sheetSections(recordCode: () => string) {
  const job: Field<Sheet>[] = [
    { key: 'recordCode', label: '记录单编号', computed: recordCode, placeholder: '暂无编号' },
    { key: 'jobCode', label: '任务单', choose: chooseJob },
    {
      key: 'lineName',
      label: '线路杆塔',
      choose: sheet => (sheet.jobCode ? chooseTowers(sheet, sheet.jobCode) : chooseJob(sheet)),
    },
    { key: 'workWriterName', label: '工作负责人', readonly: true, when: sheet => !!sheet.workWriterName },
    { key: 'workLicensorsName', label: '工作许可人', readonly: true, when: sheet => !!sheet.workLicensorsName },
    { key: 'inspectDateStr', label: '巡检日期', date: {} },
    { key: 'weatherInfo', label: '天气', choose: showSky },
    { key: 'windSpeed', label: '风速' },
    { key: 'temperature', label: '气温' },
  ]
  const crew: Field<Sheet>[] = [
    { key: 'manipulationHand', label: '操控手' },
    { key: 'spcHand', label: '程控手' },
    {
      key: 'taskHand',
      label: '任务手',
      computed: ({ taskHand }) => (taskHand === context.user.id ? context.user.empName : taskHand),
    },
    { key: 'maintenance', label: '机务' },
  ]
  const flight: Field<Sheet>[] = [
    { key: 'flights', label: '架次' },
    { key: 'flightTime', label: '飞行时间' },
    { key: 'useSystem', label: '使用机型' },
    { key: 'systemState', label: '系统状态' },
    { key: 'routeInformation', label: '航线信息', type: 'area' },
    { key: 'otherInformation', label: '其他信息', type: 'area' },
  ]
  return [
    { title: '作业信息', fields: job },
    { title: '机组', fields: crew },
    { title: '飞行情况', fields: flight },
  ]
}
