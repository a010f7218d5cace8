import { ref } from 'vue'
import { context } from '@/core/context'
import type { Answer } from '@/core/http'
import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listFilter } from '@/kit/filter/listFilter'
import { pickTeam } from '@/domain/pick/staff'
import { nameOfTower } from '@/domain/towers/records'
import { type Actions, listScreen, sendAndTell } from '@/kit/list'
import { noteRows, type QuickNote } from './requests'

/** The tab of the notes that wait to be handled. */
const pending = '0'

const ignoreQt = ({ id }: QuickNote) =>
  sendAndTell({
    method: 'post',
    url: '/olvuScribblings/ignoreQt',
    params: { id, userId: context.user.id },
    timeout: 15_000,
    wait: '正在提交...',
    success: '0',
    done: '忽略成功',
  })
const report = ({ id, towerName }: QuickNote, as: 'QX' | 'YH') =>
  goto(`olvuScribblings${as}Report`, { item_detail: { id: id!, towerName } })
const decisions = (note: QuickNote): Actions => [
  { label: '忽略', confirm: ['忽略', '确定忽略此问题吗？'], run: () => ignoreQt(note), after: 'reload' },
  { label: '转缺陷', look: 'minor', run: () => report(note, 'QX') },
  { label: '转隐患', look: 'minor', run: () => report(note, 'YH') },
]
const add = () => goto('olvuScribblingsForm', { item_detail: { show: '0' } })

export function olvuScribblingsCtrl() {
  /** Whether the user answers for equipment. He then decides what becomes of the notes about it. */
  const isSbzr = ref(false)
  function readRole({ flag }: Answer) {
    if (String(flag) === '1') isSbzr.value = true
  }
  const filter = listFilter([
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
  ])
  return listScreen<QuickNote>({
    title: '随手记',
    tabs: {
      items: [
        { code: pending, label: '待处理' },
        { code: '1', label: '已处理' },
      ],
    },
    filter,
    pages: ({ pageNo, tab, conditions }) => noteRows(pageNo, { isDeal: tab, ...conditions }, readRole),
    empty: '没有随手记',
    row: row => ({
      title: nameOfTower(row),
      right: row.qtSourceStr,
      lines: [row.qtRemarks, [row.createName, spokenTime(row.discoveryTime)].filter(Boolean).join('　')],
    }),
    open: ({ id }) => goto('olvuScribblingsForm', { item_detail: { id, show: '1' } }),
    actions: (note, tab) => (tab === pending && isSbzr.value ? decisions(note) : []),
    buttons: () => [{ label: '添加随手记', look: 'main', icon: 'plus', run: add }],
  })
}
