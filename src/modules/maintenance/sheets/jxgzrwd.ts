import { context } from '@/core/context'
import { alert, loading, toast } from '@/core/feedback'
import { http } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { counted, listScreen, orShownAnew, serverPage } from '@/kit/list'
import { whoseTurn } from '@/kit/paper/paperSteps'
import { sayBelow } from '../answers'
import { heldRoles, rolesOf } from '../roles'
import { hasEnded, type Sheet, timeText } from '../sheet'
import { leads, paperSteps, signatureDue } from '../steps'
import { askUser } from './requests'
import { unitSearch } from '../unitSearch'

async function startWork({ id, lSignDateXk }: Sheet) {
  // a crew that has called for its permit waits for it on this list: the row may be older
  const permit =
    lSignDateXk || (await loading(() => askUser<Sheet>('/User/getGzrwdDetail', { id }, 15_000))).t?.lSignDateXk
  if (!permit) return alert('提示', '工作票中未进行许可，请联系调度室!')
  const start = { method: 'post', url: '/jxWorkTask/sgSaveData', params: { rwdId: id }, timeout: 5000 } as const
  // it may have been started before: whatever the server says, the records of the work open
  const words = refusalText(await loading(() => http(start)))
  if (words) sayBelow(words)
  gotoDetail('jxgkRecords', id)
}
const openSheet = ({ id }: Sheet) => gotoDetail('jxgzrwdAdd', { id })
async function deleteRwd({ id }: Sheet) {
  const url = '/jxWorkTask/deleteRwd'
  const { flag } = await loading(() => http({ method: 'post', url, params: { id }, timeout: 15_000 }))
  toast(flag ?? '', 'bottom')
  // the list loads again in either case
  return true
}

/** The work task sheets of the user's unit. */
export function jxGzrwdCtrl() {
  const { id: userId, office } = context.user
  const roles = heldRoles(rolesOf)
  const search = unitSearch({ url: '/jxWorkTask/getGzrwdListCondition', timeout: 15_000 })
  const isTechnician = (sheet: Sheet) =>
    sheet.technicianUser === userId || (roles.has('yjzjsy') && !!office && sheet.unintName === office.name)

  return listScreen<Sheet>({
    title: '工作任务单列表',
    tabs: {
      items: [
        { code: '2', label: '未完成' },
        { code: '1', label: '已完成' },
      ],
    },
    filter: search.filter,
    // the buttons of a row depend on the roles: both are waited for
    pages: ({ pageNo, tab, conditions }) =>
      roles.withPage(
        serverPage(pageNo, {
          method: 'post',
          url: '/jxWorkTask/getGzrwdList',
          params: { ...search.params(conditions), userId, statusFlag: tab, isFinish: tab },
          timeout: 15_000,
          success: '0',
          paging: counted(5, { first: 0 }),
        }),
      ),
    key: sheet => sheet.id,
    row(sheet) {
      const steps = paperSteps(sheet)
      const isUsersTurn = steps.some(step => step.mine)
      const openTone = isUsersTurn ? 'warn' : undefined
      return {
        title: sheet.equipName || sheet.workMode,
        right: whoseTurn(steps),
        tone: hasEnded(sheet) ? 'good' : openTone,
        lines: [
          !!sheet.planStartDate && `计划开始：${spokenTime(timeText(sheet.planStartDate))}`,
          [!!sheet.equipName && sheet.workMode, sheet.unintName].filter(Boolean).join(' · '),
        ],
      }
    },
    open: openSheet,
    actions(sheet) {
      const ended = hasEnded(sheet)
      const due = signatureDue(sheet)
      const manages = leads(sheet, 'gzrwdfzr') || isTechnician(sheet)
      const mayDelete = manages && !ended
      return [
        due && { label: `去${due.name}`, look: 'main', run: () => openSheet(sheet) },
        (manages || leads(sheet, 'xzfzr')) && {
          label: ended ? '管控记录' : '开工',
          // stands out once the work has its permit, and can begin
          look: sheet.lSignDateXk && !due ? 'main' : undefined,
          run: () => startWork(sheet),
        },
        { label: '控制卡', run: () => gotoDetail(ended ? 'zykzkEnd' : 'zykzk', sheet) },
        mayDelete && {
          label: '删除',
          look: 'danger',
          confirm: [
            '删除',
            `确定删除“${[sheet.equipName || sheet.workMode, sheet.unintName].filter(Boolean).join(' ')}”的任务单吗？`,
          ],
          run: () => orShownAnew(() => deleteRwd(sheet)),
          after: 'reload',
        },
      ]
    },
  })
}
