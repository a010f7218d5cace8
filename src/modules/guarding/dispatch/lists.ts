import { goto, gotoDetail } from '@/core/screens'
import { fromBaidu, travelSheet } from '@/domain/towers/navigation'
import { spokenTime } from '@/kit/dates/format'
import { listScreen, serverPage } from '@/kit/list'
import { shownFacts } from '../shownFacts'
import { type GuardingPoint, type GuardingTask, myCompany } from './requests'

const linesOf = (record: object, labels: Record<string, string>) =>
  shownFacts(record, labels).map(([label, value]) => `${label}：${spokenTime(value)}`)
const taskLabels = { themeName: '主题', dundianTypeStr: '类型', taskStartStr: '开始', taskEndStr: '结束' }
const pointLabels = { userName: '蹲守人员', tel: '电话', dundianTypeStr: '类型', dundianRangeStr: '范围' }

/** The guarding tasks of the company. */
export const dunShouTaskCtrl = () =>
  listScreen<GuardingTask>({
    title: '蹲守任务',
    pages: () => serverPage(1, { method: 'get', url: '/dunshou/findDuanDianTask', params: myCompany(), success: null }),
    row: task => ({ title: task.taskName, lines: linesOf(task, taskLabels) }),
    open: task => gotoDetail('dunShouDianList', task),
    actions: task => [
      { label: '蹲守点', run: () => gotoDetail('dunShouDianList', task) },
      { label: '派发', look: 'main', run: () => gotoDetail('renwupaifa', task) },
    ],
    buttons: () => [{ label: '新增任务', look: 'main', run: () => goto('dunShouTaskAdd') }],
  })

/** The guarding points of one task. */
export const dunShouDianListCtrl = ({ item }: { item: GuardingTask }) =>
  listScreen<GuardingPoint>({
    title: item.taskName,
    pages: () =>
      serverPage(1, {
        method: 'get',
        url: '/dunshou/findolvuDundianLocationList',
        params: { ...myCompany(), taskId: item.id },
        success: null,
      }),
    empty: '该任务还没有派发蹲守点',
    row: point => ({ title: point.locationName, lines: linesOf(point, pointLabels) }),
    actions: ({ wdBaidu, jdBaidu, locationName }) => [
      {
        label: '导航',
        look: 'aside',
        run: async () => travelSheet(await fromBaidu(wdBaidu, jdBaidu), locationName),
      },
    ],
  })
