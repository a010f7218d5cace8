import { context } from '@/core/context'
import { alert, confirm, loading } from '@/core/feedback'
import { store } from '@/core/refusals'
import { gotoDetail } from '@/core/screens'
import { counted, listScreen, type RowLook, serverPage } from '@/kit/list'
import { sayBelow } from '../answers'
import { heldRoles, rolesOf } from '../roles'
import type { Sheet } from '../sheet'
import { unitSearch } from '../unitSearch'
import { type ControlCard, getZykzkData } from './requests'

/** A list that does not bring the signatures says nothing of them. */
function signedSoFar({ editorSignPath, reviewerSignPath }: ControlCard): RowLook {
  if (reviewerSignPath) return { right: '已审核', tone: 'good' }
  return editorSignPath ? { right: '待审核', tone: 'warn' } : {}
}

/** The control cards of one sheet; those of a sheet that has ended can only be read. */
export function zykzkCtrl({ item, ended }: { item: string | Pick<Sheet, 'id' | 'equipName'>; ended?: boolean }) {
  const sheet: Pick<Sheet, 'id' | 'equipName'> = typeof item === 'string' ? { id: item } : item
  const { id: rwdId, equipName } = sheet
  const userId = context.user.id
  const roles = heldRoles(rolesOf)
  const search = unitSearch({ url: '/jxWorkTask/getZykzkCondition', params: { rwdId }, timeout: 5000 })

  function mayApply({ groupLederId }: ControlCard, tab: string) {
    const leads = groupLederId === userId || roles.has('gzrwdfzr')
    return !ended && tab === '02' && leads
  }
  async function confirmReopening({ id }: ControlCard) {
    const { t } = await loading(() => getZykzkData({ idValue: id, workTaskId: rwdId }))
    if (t?.jobcordAcceptanceList?.length) return confirm('提示信息', '是否重开控制卡?')
    void alert('提示', '该控制卡没有验收完成，请先进行验收再进行重开申请!')
  }
  /** Only applies for it: the technician reopens the card. */
  async function startAgain({ id }: ControlCard) {
    const params = { id, currentUserId: userId }
    const request = { method: 'post', url: '/jxWorkTask/startAgain', params, timeout: 15_000, success: null } as const
    if (!(await loading(() => store(request, sayBelow)))) return
    void alert('提示', '申请成功，技术员可以进行重开!')
    return true
  }

  return listScreen<ControlCard>({
    title: '班组作业控制卡',
    tabs: {
      items: [
        { code: '01', label: '未完成' },
        { code: '02', label: '已完成' },
      ],
      first: ended ? '02' : '01',
    },
    filter: search.filter,
    // the buttons of a row depend on the roles: both are waited for
    pages: ({ pageNo, tab, conditions }) =>
      roles.withPage(
        serverPage(pageNo, {
          method: 'post',
          url: '/jxWorkTask/getZykzkListPage',
          params: { ...search.params(conditions), rwdId, statusFlag: tab },
          timeout: pageNo === 1 ? 5000 : 15_000,
          success: '0',
          paging: counted(5, { first: 0 }),
        }),
      ),
    key: card => card.id,
    row: card => ({
      title: equipName || card.jobCode || '作业控制卡',
      ...signedSoFar(card),
      lines: [!!equipName && card.jobCode, card.groupLederId === userId && '我是小组负责人'],
    }),
    open: card => gotoDetail(ended ? 'zykzkCheck' : 'zykzkDetails', { ...card, rwdId }),
    actions: (card, tab) => [
      mayApply(card, tab) && {
        label: '申请重开',
        confirm: () => confirmReopening(card),
        run: () => startAgain(card),
        after: 'reload',
      },
    ],
  })
}
