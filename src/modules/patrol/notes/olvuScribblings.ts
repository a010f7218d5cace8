import { context } from '@/core/context'
import { alert, busy, confirm } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { goto } from '@/core/screens'
import { listFilter } from '@/kit/filter/listFilter'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { pickTeam } from '@/domain/pick/staff'
import { reactive } from 'vue'
import { noteRows, type QuickNote } from './requests'

/** The quick notes that wait to be handled, and those that have been. */
export function olvuScribblingsCtrl() {
  const state = reactive({
    /** "0" pending, "1" handled. */
    status: '0' as '0' | '1',
    /** The user looks after equipment: he decides what becomes of its notes. */
    isSbzr: false,
  })
  const filter = listFilter(
    [
      { key: 'voltageGrade', label: '电压等级', dict: 'VOLTAGE_GRADE' },
      { key: 'lineName', label: '线路名称', encode: 'uri' },
      { key: 'towerNo', label: '杆塔号', encode: 'escape' },
      {
        key: 'officeId',
        label: '运维班组',
        labelKey: 'officeName',
        async choose() {
          const team = await pickTeam()
          return team && { officeId: team.id, officeName: team.name }
        },
      },
      { key: 'beginDiscoveryTime', label: '发现时间从', date: {}, sticky: true },
      { key: 'endDiscoveryTime', label: '发现时间到', date: {}, sticky: true },
    ],
    { search: () => list.refresh() },
  )
  const list = pagedList<QuickNote>(
    noteRows(() => ({ isDeal: state.status, ...filter.params() }), {
      took: ({ flag }) => (state.isSbzr ||= String(flag) === '1'),
    }),
  )
  const mayChange = renewOnReturn(list)

  return {
    state,
    filter,
    list,
    isDeal(type: '0' | '1') {
      state.status = type
      list.rows = []
      return list.refresh()
    },
    async ignoreQt(id?: string) {
      if (!(await confirm('忽略', '确定忽略此问题吗？'))) return
      const what = { method: 'post', url: '/olvuScribblings/ignoreQt', timeout: 15_000 } as const
      const answer = await busy('正在提交...', 15_000, () => http({ ...what, params: { id, userId: context.user.id } }))
      await alert('提示', ok(answer, '0') ? '忽略成功' : answer.flag || '忽略失败')
      if (ok(answer, '0')) await list.refresh()
    },
    add() {
      mayChange()
      goto('olvuScribblingsForm', { item_detail: { show: '0' } })
    },
    details: ({ id }: QuickNote) => goto('olvuScribblingsForm', { item_detail: { id, show: '1' } }),
    report({ id }: QuickNote, as: 'QX' | 'YH') {
      mayChange()
      goto(`olvuScribblings${as}Report`, { item_detail: { id: id! } })
    },
  }
}
