import { ref } from 'vue'
import { getNowDate } from '@/core/dates'
import { alert, confirm, loading, prompt } from '@/core/feedback'
import type { Params } from '@/core/http'
import { goto } from '@/core/screens'
import { newCrossingRecord } from '@/domain/detection/newCrossingRecord'
import { stationItems } from '@/domain/pick/staff'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { allPages } from '@/kit/draft/lookUps'
import { listFilter } from '@/kit/filter/listFilter'
import { listScreen } from '@/kit/list/listScreen'
import type { RowLook } from '@/kit/list/listTable'
import type { PageRequest } from '@/kit/list/serverPage'
import { unlessLost } from '@/kit/load/unlessLost'
import type { Task } from '../dispatch/dispatchForm'
import type { TaskForWarnings } from '../dispatch/xdDetectionTask'
import { scopeOf, taskStates } from './assumed'
import { ignoreYj, isOpen, type Warning, warningsPage } from './requests'

interface WarningParams {
  yjLineId?: string
  yjTowerNo?: string
  /** "yyyy-MM", or empty for no month. */
  jc_month: string
}

/** The one task for some warnings. Nothing when they are of several stations. */
export function taskOf(warnings: Warning[], lineId = ''): TaskForWarnings | undefined {
  const first = warnings.findIndex(warning => warning.deptId)
  const deptId = warnings[first]?.deptId ?? ''
  // a warning without a station passes only if it stands before the first one that has a station
  if (deptId && warnings.slice(first).some(warning => warning.deptId !== deptId)) return
  // one warning of each kind of detection
  const kinds = warnings.filter(({ xmCode }, at) => warnings.findIndex(other => other.xmCode === xmCode) === at)
  const days = warnings.map(({ periodyear = '' }) => periodyear).sort()
  return {
    kpiId: kinds.map(({ xmCode }) => xmCode).join(','),
    kpiName: kinds.map(({ periodName }) => periodName).join(','),
    deptId,
    lineId,
    towerIds: [...new Set(warnings.map(({ towerid }) => towerid))].join(','),
    remarks: '由告警页面生成',
    dispatcheDateStr: days.at(-1),
  }
}

/** A task has each of its kinds at each of its towers: says so where that is more than the warnings call for. */
export function unwarned(warnings: Warning[]) {
  const count = (what: (warning: Warning) => string) => new Set(warnings.map(what)).size
  const all = count(({ xmCode }) => xmCode) * count(({ towerid }) => towerid)
  const more = all - count(({ xmCode, towerid }) => `${xmCode} ${towerid}`)
  return more && `将下达${all}项检测，其中${more}项没有预警`
}

/** Asks why the warnings are ignored, and sends that. True when the server has answered. */
async function ignore(warnings: Warning[], typedBefore = ''): Promise<boolean> {
  const options = { value: typedBefore, area: 100, ok: '保存', required: true }
  const reason = await prompt('请输入暂不处理的原因', '', options)
  if (!reason?.trim()) return false
  const answer = await ignoreYj(warnings, reason).catch(() => undefined)
  // no answer: the user is asked again, and finds his reason there
  if (answer === undefined) return ignore(warnings, reason)
  if (answer) void alert('提示', answer)
  return true
}

function look(warning: Warning): RowLook {
  const { periodName, periodyear = '', ifGenerateTask } = warning
  // only a whole date is compared with today
  const isLate = periodyear.length >= 10 && periodyear < getNowDate()
  const openTone = isLate ? 'bad' : 'warn'
  const lateMark = isLate ? '（已超期）' : ''
  return {
    title: nameOfTower(warning),
    right: taskStates.find(state => state.value === String(ifGenerateTask))?.label ?? '已处理',
    tone: isOpen(warning) ? openTone : undefined,
    lines: [periodName, periodyear && `到期日期：${spokenTime(periodyear)}${lateMark}`],
  }
}

/** The detections that are due on one line. The user ticks some, and ignores them or dispatches them as one task. */
export function jcWarningDetailCtrl({ yjLineId, yjTowerNo = '', jc_month }: WarningParams) {
  /** The user may dispatch tasks, unless the server says otherwise with the first page. */
  const mayDispatch = ref(true)
  const page = (pageNo: number, conditions: Params, took?: PageRequest<Warning>['took']) =>
    warningsPage(pageNo, { ...conditions, ...scopeOf(yjLineId, jc_month) }, took)
  let listedBy: Params = {}
  /**
   * Whether nobody has ignored or dispatched these warnings since they were listed, which may be hours ago: a task would
   * be given out twice. Where the server does not say, they count as open.
   */
  async function areStillOpen(warnings: Warning[]) {
    const isAmong = (rows: readonly Warning[]) => warnings.every(({ id }) => rows.some(row => row.id === id))
    const now = await unlessLost(
      allPages(
        pageNo => page(pageNo, listedBy),
        (_, rows) => isAmong(rows),
      ),
    )
    return !now || 'refused' in now || isAmong(now.rows.filter(isOpen))
  }
  /** Whether somebody has, which the user is told. */
  async function areSettled(warnings: Warning[]) {
    if (await loading(() => areStillOpen(warnings))) return false
    void alert('提示', '所选预警中有的已由他人处理，请重新选择')
    return true
  }
  /** True when the list has to be loaded again. */
  async function dispatch(warnings: Warning[]) {
    const jcTaskItme = taskOf(warnings, yjLineId)
    if (!jcTaskItme) return void alert('提示', '请选择相同运检站的预警')
    if (await areSettled(warnings)) return true
    const question = unwarned(warnings)
    const how = { ok: '继续下达', cancel: '重新选择' }
    /** Asked again right before the task goes out. The user may have taken some of the warnings out of it. */
    async function isStillDue({ kpiId, towerIds }: Task) {
      const [kinds, towers] = [kpiId.split(','), towerIds.split(',')]
      const meant = warnings.filter(({ xmCode, towerid }) => kinds.includes(xmCode) && towers.includes(towerid))
      return !meant.length || areStillOpen(meant)
    }
    if (question && !(await confirm('下达任务', `${question}，期限均为${jcTaskItme.dispatcheDateStr}。`, how))) return
    goto('xdDetectionTask', { item: null, jcTaskItme, isStillDue })
    return false
  }

  return listScreen<Warning>({
    title: '检测预警',
    empty: '暂无预警',
    filter: listFilter(
      [
        { key: 'lineName', label: '线路名称', encode: 'uri' },
        { key: 'periodName', label: '检测项目', encode: 'uri' },
        { key: 'towerNo', label: '杆塔号', encode: 'escape' },
        { key: 'ifGenerateTask', label: '任务状态', items: taskStates, encode: 'uri', sticky: true },
        { key: 'deptId', label: '运检站', offers: stationItems },
      ],
      { start: { towerNo: yjTowerNo } },
    ),
    pages({ pageNo, conditions }) {
      listedBy = conditions
      return page(pageNo, conditions, ({ flag }, rows) => {
        if (pageNo === 1 && rows.length && String(flag) === '1') mayDispatch.value = false
      })
    },
    key: warning => warning.id,
    renewsOnReturn: true,
    row: look,
    actions: warning => [
      warning.xmCode === 'JKJC' && {
        label: '交跨检测',
        look: 'minor',
        run: () => newCrossingRecord({ ...warning, towerId: warning.towerid }),
      },
    ],
    ticks: {
      key: warning => warning.id,
      offered: isOpen,
      none: () => alert('提示', '请选择未下达任务的预警'),
      actions: chosen => [
        { label: '暂不处理', run: async () => (await areSettled(chosen)) || ignore(chosen), after: 'reload' },
        mayDispatch.value && { label: '下达任务', look: 'main', run: () => dispatch(chosen), after: 'reload' },
      ],
    },
  })
}
