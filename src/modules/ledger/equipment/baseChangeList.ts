import { ref } from 'vue'
import { context } from '@/core/context'
import { alert, confirm, once } from '@/core/feedback'
import { backToState, goto } from '@/core/screens'
import type { Line, LineRef } from '@/domain/towers/records'
import { listFilter } from '@/kit/filter/listFilter'
import { countedPages } from '@/kit/list/countedPages'
import { pagedList } from '@/kit/list/pagedList'
import { mode } from '../applications/changes'
import { held, outcomeOf } from '../held'
import { formOf } from './kinds'
import { menuData } from './menuData'

/** Equipment that was stopped, or replaced by another. */
export interface BaseChange {
  id: string
  lineId: string
  changeType: string
  changeTypeStr?: string
  changeDate?: string
  changeStateStr?: string
  /** The kind as the name of its table, and as people call it. */
  sbType: string
  sbTypeStr: string
  sbName?: string
  towerNo?: string
  /** Ids of the record before the change and of the one after it. */
  beforeSb?: string
  afterSb?: string
}

export function baseChangeListCtrl({ lineId }: LineRef) {
  const basCLine = ref<Line>()
  const menu = menuData('/baseChange/loadMenu', lineId)
  const filter = listFilter(
    [
      menu.offered({ key: 'changeType', label: '变更类型', from: 'changeTypes' }),
      menu.offered({ key: 'sbType', label: '设备类型', from: 'sbTypes' }),
      { key: 'towerNo', label: '杆塔编号' },
      { key: 'beginChangeDate', label: '变更日期起', date: {}, sticky: true },
      { key: 'endChangeDate', label: '变更日期止', date: {}, sticky: true },
      menu.offered({ key: 'changeState', label: '变更状态', from: 'changeStates' }),
    ],
    { search: () => list.refresh() },
  )
  const params = () => ({ userId: context.user.id, lineId, ...filter.params() })
  const list = pagedList(countedPages<BaseChange>('/baseChange/listForBaseChange', params))
  void menu.load().then(data => (basCLine.value = data?.basCLine))

  return {
    list,
    filter,
    basCLine,
    goToTaiZhang: () => backToState('taiZhangList'),
    /** Takes a change back; a stopped tower brings its equipment back with it. */
    changeBack: once(async ({ id, changeType, sbType }: BaseChange) => {
      const wholeTower = String(changeType) === '03' && sbType === 'BAS_C_TOWER'
      const text = wholeTower ? '确认要撤回停运杆塔，同时撤回杆塔的其他设备吗？' : '确认要撤回变更吗？'
      if (!(await confirm('撤回', text))) return
      const params = { id, lineId: basCLine.value?.id ?? '' }
      const answer = await held('提交中...', { method: 'get', url: '/baseChange/back', params })
      void alert('提示', outcomeOf(answer))
      await list.refresh()
    }),
    /** Shows the equipment as it was before the change, or what stands there now. */
    goToSb(change: BaseChange, which: 'beforeSb' | 'afterSb') {
      const form = formOf(change.sbTypeStr, kind => kind.code)
      if (form) goto(form, { item_detail: { id: change[which], lineId: change.lineId, show: mode.view } })
    },
  }
}
