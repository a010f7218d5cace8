import { alert } from '@/core/feedback'
import { backOrGoto, formBelow, goto } from '@/core/screens'
import type { Line, LineRef } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { listFilter } from '@/kit/filter/listFilter'
import { listScreen, orShownAnew } from '@/kit/list'
import { mode } from '../applications/changes'
import { askCovered, outcomeOf } from '../askCovered'
import { ledgerPage } from '../ledgerPage'
import { formOf } from './kinds'
import { menuData } from './menuData'
import { since } from '@/kit/dates/pickDate'

/** Equipment that was stopped, or replaced by another. */
export interface BaseChange {
  id: string
  lineId: string
  changeType: string
  changeTypeStr?: string
  changeDate?: string
  changeStateStr?: string
  /** The kind, as the name of its table: "BAS_C_TOWER". */
  sbType: string
  /** The kind as people call it: "杆塔". */
  sbTypeStr: string
  sbName?: string
  towerNo?: string
  /** Ids of the record before the change and of the one after it. */
  beforeSb?: string
  afterSb?: string
}

export function baseChangeListCtrl({ sbItem: { lineId } }: { sbItem: LineRef }) {
  let basCLine: Line | undefined
  const menu = menuData('/baseChange/loadMenu', lineId)
  const filter = listFilter([
    menu.offered({ key: 'changeType', label: '变更类型', from: 'changeTypes' }),
    menu.offered({ key: 'sbType', label: '设备类型', from: 'sbTypes' }),
    { key: 'towerNo', label: '杆塔编号' },
    { key: 'beginChangeDate', label: '变更日期起', date: since(2006), sticky: true },
    { key: 'endChangeDate', label: '变更日期止', date: since(2006), sticky: true },
    menu.offered({ key: 'changeState', label: '变更状态', from: 'changeStates' }),
  ])
  void menu.load().then(data => (basCLine = data?.basCLine))

  /** Takes a change back. Only the text of the answer tells how that went. */
  async function changeBack({ id }: BaseChange) {
    const params = { id, lineId: basCLine?.id ?? lineId }
    const answer = await askCovered('提交中...', { method: 'get', url: '/baseChange/back', params })
    void alert('提示', outcomeOf(answer))
    return true
  }
  function openLedger() {
    // going back would close the form whose menu led here, and lose what was typed in it
    if (formBelow()) goto('taiZhangList')
    else backOrGoto('taiZhangList')
  }
  return listScreen<BaseChange>({
    title: '设备变更',
    corner: () => ({ label: '台账', run: openLedger }),
    filter,
    pages: asked => ledgerPage('/baseChange/listForBaseChange', asked, { lineId }),
    row: row => ({
      title: row.sbName || row.sbTypeStr,
      right: row.changeTypeStr,
      lines: [
        row.sbTypeStr && `设备类型：${row.sbTypeStr}`,
        row.towerNo && `杆塔：${row.towerNo}`,
        row.changeDate && `变更日期：${spokenTime(row.changeDate)}`,
        row.changeStateStr && `状态：${row.changeStateStr}`,
      ],
    }),
    actions: row => [
      !!row.beforeSb && { label: '变更前', run: () => goToSb(row, 'beforeSb') },
      !!row.afterSb && { label: '变更后', run: () => goToSb(row, 'afterSb') },
      row.changeStateStr !== '已撤回' && {
        label: '撤回',
        confirm: ['撤回', question(row)],
        run: () => orShownAnew(() => changeBack(row)),
        after: 'reload',
      },
    ],
  })
}

/** What is asked before a change is taken back: a tower that was stopped brings back its equipment too. */
const question = ({ changeType, sbType }: BaseChange) =>
  String(changeType) === '03' && sbType === 'BAS_C_TOWER'
    ? '确认要撤回停运杆塔，同时撤回杆塔的其他设备吗？'
    : '确认要撤回变更吗？'

/** Shows the record from before the change, or the one from after it. */
function goToSb(change: BaseChange, which: 'beforeSb' | 'afterSb') {
  const form = formOf(change.sbTypeStr, kind => kind.code)
  if (form) goto(form, { item_detail: { id: change[which], lineId: change.lineId, show: mode.view } })
}
