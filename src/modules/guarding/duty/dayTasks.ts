import { goHome, goto } from '@/core/screens'
import { toDoMenu } from '@/domain/menus/toDoMenu'
import { fromBaidu, travelSheet } from '@/domain/towers/navigation'
import { spokenTime } from '@/kit/dates/format'
import { weekStrip } from '@/kit/dates/weekStrip'
import { listScreen, type ListTable, serverPage, whileFull } from '@/kit/list'
import { type DayTask, isUnderWay, me, statusTone } from './requests'

const sixAtATime = whileFull(6, { names: ['currentPage', 'pageNum'] })

/** What the user guards on the chosen day. */
function dayTaskList(more: Pick<ListTable<DayTask>, 'title' | 'back' | 'pulled' | 'strip'>) {
  const period = weekStrip()
  const carryOut = (dayTaskItem: DayTask) => isUnderWay(dayTaskItem) && goto('dunShouDetail', { dayTaskItem })
  return listScreen<DayTask>({
    ...more,
    period,
    pages: ({ pageNo }) =>
      serverPage(pageNo, {
        method: 'post',
        url: '/dunshou/getMyDunShouList',
        params: { ...me(), locationDateStr: period.day },
        success: null,
        paging: sixAtATime,
      }),
    empty: '当天没有蹲守任务',
    row: ({ odl, olvuDundianTask, locationDate, locationStatus, locationStatusStr, themeName }) => ({
      opensNothing: !isUnderWay({ locationStatus }),
      title: odl?.locationName,
      right: locationStatusStr,
      tone: statusTone({ locationStatus }),
      lines: [
        [spokenTime(locationDate), themeName && `【${themeName}】`].filter(Boolean).join(' '),
        odl?.dundianTypeStr && `蹲守点类型：${odl.dundianTypeStr}`,
        olvuDundianTask?.dundianTypeStr && `任务类型：${olvuDundianTask.dundianTypeStr}`,
      ],
    }),
    open: carryOut,
    actions: task => [
      { label: '详情', run: () => goto('taskDetail', { dayTaskItem: task }) },
      {
        label: '导航',
        run: async () => travelSheet(await fromBaidu(task.wdBaidu, task.jdBaidu), task.odl.locationName),
      },
      isUnderWay(task) && { label: '去蹲守', look: 'main', run: () => carryOut(task) },
    ],
  })
}
export const dunShouListCtrl = () => dayTaskList({ title: '我的蹲守' })

/** The same list as a tab of the to-do lists, of which there are two generations. */
const toDoEditions = { daiBanForDunShou: 'first', daiBanForDunShouUpgrades: 'upgraded' } as const
export function daiBanForDunShouCtrl({ state }: { state: keyof typeof toDoEditions }) {
  const menu = toDoMenu(toDoEditions[state], state)
  return dayTaskList({ title: '待办', back: goHome, pulled: menu.getDaiBanShuLiang, strip: menu })
}
