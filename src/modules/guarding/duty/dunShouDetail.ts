import { goto } from '@/core/screens'
import { listScreen } from '@/kit/list/listScreen'
import { serverPage } from '@/kit/list/serverPage'
import { type DayTask, type GuardingRule, inWindow, isUnderWay, photosDue, sayClosed } from './requests'

/** The windows of a day, in each of which the guard signs in and takes photos. */
export const dunShouDetailCtrl = ({ dayTaskItem }: { dayTaskItem: DayTask }) =>
  listScreen<GuardingRule>({
    title: '蹲守执行',
    pages: () =>
      serverPage(1, {
        method: 'post',
        url: '/dunshou/getDunShouGuiZeInfo',
        params: { id: dayTaskItem.id },
        success: null,
      }),
    empty: '该任务没有蹲守规则',
    row: rule => ({
      title: rule.ruleName || `${rule.startTime}-${rule.endTime}`,
      lines: [`时间：${rule.startTime} 至 ${rule.endTime}`, `应拍照片：${photosDue(rule)}张`],
    }),
    actions: guiZeItem => [
      { label: '拍照记录', run: () => goto('dunShouTakePhoto', { dayTaskItem, guiZeItem }) },
      {
        label: '签到拍照',
        look: 'main',
        async run() {
          if (!isUnderWay(dayTaskItem) || !(await inWindow(guiZeItem))) return void sayClosed()
          goto('dunShouQianDao', { dayTaskItem, guiZeItem })
        },
      },
    ],
  })
