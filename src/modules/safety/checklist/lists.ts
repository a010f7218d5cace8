import { context } from '@/core/context'
import { confirm, loading } from '@/core/feedback'
import { goto, returnTo } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { type Actions, listScreen, type ListScreen, type ListTable } from '@/kit/list'
import { orNothing } from '@/kit/load'
import { hasRole, projectScope, type SceneRef } from '../projectRoles'
import { type Edition, ofCompany, ofScene, ofType, recordsPage } from './editions'
import { deleteRecord, getDetails, isOpen, jobFamily, nodesOf, type SafetyRecord } from './requests'

const row: ListTable<SafetyRecord>['row'] = record => ({
  title: record.remark,
  right: isOpen(record) ? '未完成' : '已完成',
  tone: isOpen(record) ? 'warn' : 'good',
  lines: [record.towerName, [record.userName, spokenTime(record.createDate)].filter(Boolean).join('  ')],
})
/** Says what the supervisor has judged already, which its row does not show. */
async function supervisedNote({ id }: SafetyRecord) {
  const details = await orNothing(loading(() => getDetails(jobFamily, id)))
  const judged = nodesOf(details).filter(({ kpis }) => kpis?.some(({ value }) => value)).length
  return judged ? `其中已有${judged}步监督内容，将一并删除。` : undefined
}
const search = { placeholder: '输入作业内容查找' }
interface RowRights {
  /** What the records are called. */
  title: string
  edition: Edition
  mayGoOn?: boolean
  mayDelete?: boolean
  /** Shows a record that has no checklist to go on with. */
  open: () => unknown
}
const rowActions = (
  record: SafetyRecord,
  { title, edition, mayGoOn = true, mayDelete = true, open }: RowRights,
): Actions => [
  isOpen(record) &&
    mayGoOn && {
      label: '继续监督',
      look: 'minor',
      run: () => (record.lastNode ? edition.goOn(record.id) : open()),
    },
  mayDelete && {
    label: '删除',
    look: 'danger',
    confirm: async () => confirm(`${title}删除`, '确认删除', { emphasis: await supervisedNote(record) }),
    run: () => deleteRecord(jobFamily, record.id),
    after: 'reload',
  },
]

export const aqgkRecordListCtrl = (): ListScreen<SafetyRecord> =>
  listScreen({
    title: '安全监督',
    pages: ({ pageNo, text }) => recordsPage(ofCompany(), pageNo, text),
    search,
    row,
    open: ({ id }) => goto('aqgkRecordDetails', { item: id }),
    buttons: () => [{ label: '新增监督', look: 'main', run: () => goto('aqgkReport') }],
  })

const types = [
  { code: '1', label: '巡视作业', menuName: '巡视管理' },
  { code: '2', label: '检修作业', menuName: '检修管理' },
]
/** The supervisor chooses the type of his job. */
export const aqgkIndexCtrl = (): ListScreen<(typeof types)[number]> =>
  listScreen({
    title: '安全管控',
    pages: async () => types,
    row: ({ label, menuName }) => ({ title: menuName, lines: [`${label}的安全监督记录`] }),
    open: ({ code }) => goto('aqgklist', { type: code }),
  })
export function aqgklistCtrl({ type }: { type?: string }): ListScreen<SafetyRecord> {
  const shown = () => types.find(({ code }) => code === list.tab)!
  const open = ({ id }: SafetyRecord) => goto('aqgkDetails', { item: id })
  const list: ListScreen<SafetyRecord> = listScreen({
    title: () => shown().label,
    tabs: { items: types, first: type },
    pages: ({ pageNo, text, tab }) => recordsPage(ofType(tab), pageNo, text),
    search,
    row,
    open,
    actions: (record, tab) =>
      rowActions(record, { title: shown().menuName, edition: ofType(tab), open: () => open(record) }),
    buttons: tab => [
      { label: '顺序拍照', run: () => goto('xunshiSb', { type: tab }) },
      { label: '新增记录', look: 'main', run: () => goto('xunshiSbNew', { type: tab }) },
    ],
  })
  return list
}

export function olvuJobRecordList1Ctrl({ item: scene }: { item: SceneRef }): ListScreen<SafetyRecord> {
  const edition: Edition = ofScene(scene)
  const open = ({ id }: SafetyRecord) => goto('aqgkDetails2', { item: id, scene })
  const isSupervisor = hasRole('xcgl')
  const isOwn = ({ userId }: SafetyRecord) => userId === context.user.id
  return listScreen({
    title: '监督列表',
    // a user without any of the roles sees none, and is told so
    pages: async ({ pageNo }) => (projectScope('userId') ? recordsPage(edition, pageNo) : []),
    row,
    open,
    actions: record =>
      rowActions(record, {
        title: '监督记录',
        edition,
        mayGoOn: isSupervisor,
        // a row may not say whose it is
        mayDelete: isSupervisor || !record.userId || isOwn(record),
        open: () => open(record),
      }),
    corner: () => ({ label: '现场', run: () => returnTo('olvuJobSenceList1', { item: scene.dutyId }) }),
    buttons: () => [{ label: '新增监督', look: 'main', run: () => goto('addJobRecord', { item: scene }) }],
  })
}
