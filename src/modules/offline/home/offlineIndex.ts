import { computed, ref, watch } from 'vue'
import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { confirm, loading, showToastTop } from '@/core/feedback'
import { isOffLine, quitOffLine } from '@/core/offlineMode'
import { whenOutdated } from '@/core/renewal'
import { back, beforeLeaving, gotoNamed, stack } from '@/core/screens'
import { stateOf } from '@/core/screenTable'
import { tasksOfToday } from '@/domain/local/plans'
import { openTracks } from '@/domain/local/tracks'
import { type LocalVisit, openTaskCount, openVisits, visitsAtHand } from '@/domain/local/visits'
import { formsLeft, recordsWaiting } from '@/domain/local/waiting'
import { phone } from '@/plugins/phone'
import { offlineHomeOpened } from '@/plugins/shell'
import { type Entry, type Group, menuGroup, menuOf, taskTowers } from './menu'

declare module '@/core/context' {
  interface Context {
    /** The page of the full offline menu that is shown. */
    myActiveSlide_offline?: number
    /** Within how many metres a day plan's towers are listed; 0 lists all. */
    rgshTowerDistance?: number
  }
}

const hasSignal = () => !['none', '2g'].includes(phone.networkType())

const unique = (names: string[]) => [...new Set(names)]
const nameOf = ({ opobjname = '未命名杆塔' }: LocalVisit) => opobjname
/**
 * The list in which the user ends an open visit, where that is not “周期巡视” with its `listed` visits: there the tower
 * looks as if nobody had been there, and he would begin a second visit.
 */
function otherListOf({ opid, major }: LocalVisit, listed: LocalVisit[]) {
  if (major === '2') return '（随手拍）'
  return major === '1' && !listed.some(visit => visit.opid === opid) ? '（人工巡视）' : ''
}

/** The home of work without signal. */
export function offlineIndexCtrl() {
  const group = ref<Group>('allMenu')
  const menu = ref<ReturnType<typeof menuOf>>([])
  /** How many of today's task towers are still to be patrolled. */
  const count = ref(0)
  const waiting = ref<Record<string, number>>({})
  /** Whether records wait for their upload. */
  const unsent = ref(false)
  /** How many records the user has begun in online forms, which only the online home leads back to. */
  const begun = ref(0)
  /** The towers where the user still has to check out. */
  const stillIn = ref<string[]>([])
  /** Those among them that no list of tasks or plans shows any more. */
  const offTask = ref<string[]>([])
  /** What the user still has to do, above the menu: an upload leaves out the towers where he is still checked in. */
  const reminders = computed(() => [
    ...(unsent.value ? ['本机有记录未上传，有网络后请上传'] : []),
    ...(begun.value ? [`${begun.value}条记录还没有提交完，退出离线模式后可在首页继续`] : []),
    ...(stillIn.value.length ? [`${stillIn.value.join('、')}尚未签退，签退后才能上传`] : []),
    ...(offTask.value.length ? [`${offTask.value.join('、')}已不在今天的任务中，请在“周期巡视”中签退`] : []),
  ])
  /** A track goes on recording without signal, also after a restart: from here he pauses and ends it. */
  const isTracking = ref(false)
  /** The full menu is shown in pages, the smaller ones are a single page. */
  const paged = computed(() => group.value === 'allMenu')

  async function opened() {
    context.myActiveSlide_offline ??= 0
    context.rgshTowerDistance = 3000
    group.value = menuGroup()
    menu.value = menuOf(group.value)
    void offlineHomeOpened().catch(() => {})
    count.value = 0
    await recount()
  }
  async function recount() {
    count.value = await openTaskCount()
    waiting.value = await recordsWaiting()
    unsent.value = Object.values(waiting.value).some(Boolean)
    begun.value = formsLeft().filter(({ wayBack }) => !stateOf(wayBack?.state ?? '')?.offline).length
    isTracking.value = (await openTracks()).length > 0
    const listed = await visitsAtHand('1', getNowDate())
    stillIn.value = unique((await openVisits()).map(visit => nameOf(visit) + otherListOf(visit, listed)))
    // the leader has taken the tower off the task meanwhile, or the task was yesterday's
    const tasks = await tasksOfToday()
    const left = listed.filter(
      ({ opstatus, day_task_id }) => opstatus === '1' && day_task_id && !tasks.some(({ id }) => id === day_task_id),
    )
    offTask.value = unique(left.map(nameOf))
  }
  void opened()
  whenOutdated(opened)
  // at a start this screen opens before today's tasks have come
  watch(() => context.tasksStoredAt, recount)

  function showPage(page: number) {
    context.myActiveSlide_offline = page
  }
  /** 1 turns to the next page, anything else to the one before. For a menu of one page the flag is only stored. */
  function turn(flag: number) {
    if (!paged.value) return showPage(flag)
    const next = context.myActiveSlide_offline! + (flag === 1 ? 1 : -1)
    showPage(Math.max(0, Math.min(next, menu.value.length - 1)))
  }

  async function offerToQuit() {
    context.confirmPopup?.close()
    const question = new AbortController()
    context.confirmPopup = { close: () => question.abort() }
    // these records do not go up by themselves, and the online screens do not show them
    const emphasis = [
      unsent.value && '本机还有记录未上传，请记得上传。',
      stillIn.value.length && `${stillIn.value.join('、')}尚未签退，签退后才能上传。`,
    ]
      .filter(Boolean)
      .join('')
    const choices = { ok: '退出', emphasis, signal: question.signal }
    if (await confirm('离线模式', '网络已经恢复，是否退出离线模式', choices)) await loading(quitOffLine)
  }
  function exit() {
    if (hasSignal()) return offerToQuit()
    // after a restart there is no screen to go back to
    if (stack.length < 2) return showToastTop('网络尚未恢复，暂时不能退出离线模式')
    back()
  }
  // with signal, the arrow and the back key ask too: the online screens must not be used in offline mode
  beforeLeaving(() => {
    if (!isOffLine() || !hasSignal()) return true
    return offerToQuit().then(() => false)
  })

  /** How much waits behind an entry of the menu. */
  const due = ({ state }: Entry) => (state === taskTowers.state ? count.value : (waiting.value[state] ?? 0))

  return {
    group,
    menu,
    paged,
    count,
    unsent,
    reminders,
    isTracking,
    due,
    sections: computed(() =>
      paged.value
        ? [menu.value[context.myActiveSlide_offline ?? 0]]
        : menu.value.filter(({ entries }) => entries.length),
    ),
    open: ({ state, params }: Entry) => gotoNamed(state, { ...params }),
    showPage,
    turn,
    exit,
  }
}
