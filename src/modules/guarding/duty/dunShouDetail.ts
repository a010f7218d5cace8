import { ref } from 'vue'
import { goto } from '@/core/screens'
import { listScreen, serverPage } from '@/kit/list'
import {
  type DayTask,
  type GuardingRule,
  inWindow,
  isItsDay,
  isOpenAt,
  isUnderWay,
  photosDue,
  sayClosed,
  serverClock,
  windowText,
} from './requests'

/** The windows of a day, in each of which the guard signs in and takes photos. */
export function dunShouDetailCtrl({ dayTaskItem }: { dayTaskItem: DayTask }) {
  /** The server's time of day, as `isOpenAt` takes it. NaN if today is not the day of the task: no window is open. */
  const now = ref(NaN)
  /** Marks the window that is open now. That decides nothing: "签到拍照" asks for the time again. */
  async function markOpenWindow() {
    try {
      const isDutyDay = await isItsDay(dayTaskItem, true)
      now.value = isDutyDay ? await serverClock(true) : NaN
    } catch {
      // without an answer the marks stay as they were
    }
  }
  const isOpen = (rule: GuardingRule) => isUnderWay(dayTaskItem) && isOpenAt(now.value, rule)
  return listScreen<GuardingRule>({
    title: '蹲守执行',
    pages() {
      void markOpenWindow()
      return serverPage(1, {
        method: 'post',
        url: '/dunshou/getDunShouGuiZeInfo',
        params: { id: dayTaskItem.id },
        success: null,
      })
    },
    empty: '该任务没有蹲守规则',
    row: rule => ({
      title: rule.ruleName || windowText(rule),
      right: isOpen(rule) ? '现在' : undefined,
      tone: 'good',
      lines: [rule.ruleName && windowText(rule), `应拍照片：${photosDue(rule)}张`],
    }),
    actions: guiZeItem => [
      { label: '拍照记录', run: () => goto('dunShouTakePhoto', { dayTaskItem, guiZeItem }) },
      {
        label: '签到拍照',
        look: isOpen(guiZeItem) ? 'main' : undefined,
        async run() {
          if (!isUnderWay(dayTaskItem)) return void sayClosed()
          const duty = { dayTaskItem, guiZeItem }
          if (await inWindow(duty, sayClosed)) goto('dunShouQianDao', duty)
        },
      },
    ],
  })
}
