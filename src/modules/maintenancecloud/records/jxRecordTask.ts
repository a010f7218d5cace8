import { busy, confirm, loading, showToastTop } from '@/core/feedback'
import { getPosition } from '@/core/position'
import { gotoDetail } from '@/core/screens'
import type { Action, Actions, RowLook } from '@/kit/list'
import { saving, stepTaken } from '@/kit/saving'
import { paperList } from '../paperList'
import {
  confirmFinish,
  type DayRecord,
  draftsOf,
  hasEnded,
  nameOf,
  reportDefect,
  stageLooks,
  stageOf,
  statuses,
} from './record'
import { listedNow, saveRecordTask, updateRecordTask } from './requests'
import { weatherAt } from './weather'

const isToday = ({ someDateFlag }: DayRecord) => String(someDateFlag) === '1'

/** What a record gets when its day begins: its name, the place, and the weather. */
async function begunNow(record: DayRecord): Promise<Partial<DayRecord>> {
  const at = await getPosition()
  const place = { longitude: at.lontitude, latitude: at.latitude, locateAddress: at.addr }
  const recordName = nameOf(record)
  return { id: record.id, recordStatus: statuses.started, recordName, ...place, ...(await weatherAt(at)) }
}
async function confirmStart(record: DayRecord) {
  if ((record.someDateFlag ?? '') === '' || isToday(record)) return confirm('开工提示', '是否确定开工?')
  showToastTop('暂未到开工日期，不能进行开工!')
}
/** What a step changes in a record. */
type Step = Partial<DayRecord>
const finished = { recordStatus: statuses.finished }
const cancelled = { recordStatus: statuses.cancelled, cancelType: '1', remarks: '手动取消' }
const isStart = ({ recordStatus }: Step) => recordStatus === statuses.started

function row(record: DayRecord): RowLook {
  const stage = stageOf(record)
  const canStart = stage === 'waiting' && isToday(record)
  const weather = [record.weather, record.temperature, record.wind].join(' ').trim()
  return {
    title: record.recordName || nameOf(record),
    ...(canStart ? { right: '今日可开工', tone: 'good' } : stageLooks[stage]),
    lines: [record.jxDeptName, weather, record.locateAddress],
  }
}

export function jxRecordTaskCtrl() {
  /** A day that has ended is not among those of its tab any more. */
  function renew() {
    void screen.count()
    return loading(screen.list.renew).finally(() => {
      // what it was on the tab before must not stand there as if it could still be ended
      if (screen.list.failed) screen.list.rows = []
    })
  }
  const takeStep = saving({
    wait: '正在提交中,请稍后...',
    about: ({ id }: DayRecord) => id,
    decision: (record, step) => stageLooks[stageOf({ ...record, ...step })].right,
    send: (record: DayRecord, step: Step) =>
      isStart(step) ? saveRecordTask(step, '开工') : updateRecordTask(record, step),
    lookUp: stepTaken({
      sent: (record: DayRecord, { recordStatus }: Step) => ({ record, recordStatus }),
      from: ({ record }) => stageOf(record),
      async now({ record, recordStatus }) {
        const now = await listedNow(record)
        return now && { record: now, at: stageOf(now), isOwn: String(now.recordStatus) === recordStatus }
      },
      overtaken: renew,
    }),
    settled(_answer, { id }, step) {
      showToastTop(isStart(step) ? '开工成功!' : '操作成功')
      Object.assign(screen.list.rows.find(row => row.id === id) ?? {}, step)
      // one that has just begun stays in sight, to be filled in
      return isStart(step) ? void screen.count() : renew()
    },
  })
  const start = async (record: DayRecord) =>
    takeStep(record, await busy('正在获取位置和天气...', () => begunNow(record)))

  /** A record that was begun just now is still listed on the first tab, and would be gone from there with the next load. */
  function toOwnTab(record: DayRecord) {
    if (stageOf(record) === 'started') screen.turnTo('2')
    return true
  }
  type Page = 'jxRecordStart' | 'jxRecordDetail' | 'jxRecordPictures' | 'jxRecorders'
  function openRecord(state: Page, record: DayRecord) {
    toOwnTab(record)
    gotoDetail(state, record)
  }
  function actions(record: DayRecord): Actions {
    const fillIn = () => openRecord('jxRecordStart', record)
    const pictures = { label: '检修图片', run: () => openRecord('jxRecordPictures', record) }
    const recorders = { label: '记录仪/布控球', run: () => openRecord('jxRecorders', record) }
    if (hasEnded(record)) {
      // a colleague has finished the day: what was begun here is found again, to be passed on or cleared away
      const { defect, ...begun } = draftsOf(record)
      return [
        begun.record && { label: '未提交的内容', run: fillIn },
        !!defect && { label: '未提交的缺陷', run: () => reportDefect({ ...record }, defect) },
        begun.pictures && pictures,
        begun.recorders && recorders,
      ]
    }
    const ending = (action: Action, question: () => Promise<boolean>): Action => ({
      ...action,
      confirm: async () => (await question()) && toOwnTab(record),
    })
    const cancelling = ending({ label: '取消记录', look: 'danger', run: () => takeStep(record, cancelled) }, () =>
      confirm('取消提示', '是否确定取消当前记录?'),
    )
    if (stageOf(record) === 'waiting') {
      const look = isToday(record) ? 'main' : undefined
      return [{ label: '开工', look, confirm: () => confirmStart(record), run: () => start(record) }, cancelling]
    }
    return [
      { label: '填写记录', look: 'main', run: fillIn },
      pictures,
      recorders,
      ending({ label: '完工', look: 'minor', run: () => takeStep(record, finished) }, () => confirmFinish(record)),
      cancelling,
    ]
  }
  const screen: ReturnType<typeof paperList<DayRecord>> = paperList<DayRecord>({
    title: '每日检修记录',
    list: 'recordTaskList',
    counts: 'recordTaskStatus',
    tab: 'appRecordStatus',
    kept: 'recordStatus',
    labels: ['待开工', '进行中', '已结束'],
    row,
    // its weather and place are filled in here when it begins
    standing: ({ id, recordStatus }) => [id, String(recordStatus)],
    actions,
    open: record => openRecord('jxRecordDetail', record),
  })
  return screen
}
