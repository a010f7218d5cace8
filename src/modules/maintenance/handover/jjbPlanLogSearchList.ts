import { alert, busy, confirm, loading, showToastTop } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { asList } from '@/core/locals'
import { goHome, goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { draftsNamed, isUser, openDraft } from '@/kit/saving'
import { listScreen, orShownAnew } from '@/kit/list'
import { orNothing } from '@/kit/load'
import { checkAdd, dutyDay, findPlanLogDetail, logPages, type LogRow } from './requests'

/** Logs are written on tablets only. */
function isTablet() {
  const { clientWidth, clientHeight } = document.documentElement
  return clientWidth >= 520 && clientHeight >= 790
}
const isSubmitted = (row: LogRow) => String(row.status) === '1'
const statusNames: Record<string, string> = { 0: '未提交', 1: '已提交' }

function goToDetail(row: LogRow) {
  const item = { ...row, flag: true }
  if (!isTablet()) return goto('jjbPlanLogSignature', { item })
  const editable = String(row.editFlag) === '1' && String(row.status) === '0'
  goto(editable ? 'jjbPlanLogAdd' : 'jjbPlanLogIpdSignature', { item })
}

/** A new log of another day that the user has begun on this tablet: the list has only what the server knows. */
const begunBefore = (today?: string) =>
  draftsNamed('jjbPlanLog_').find(({ wayBack }) => {
    const day = wayBack?.params?.dutyDateStr
    return !!day && day !== today
  })
async function goToAdd() {
  const answer = await loading(checkAdd)
  const begun = begunBefore(answer.params)
  if (begun) {
    const text = `${spokenTime(String(begun.wayBack!.params!.dutyDateStr))}的日志尚未提交，继续填写？`
    if (await confirm('提示信息', text, { ok: '继续填写', cancel: '填写新日志' })) return openDraft(begun)
  }
  if (!answer.isAllowed) await confirm('提示信息', answer.flag || '暂不能新增交接班日志!', { ok: '确认' })
  else if (isTablet()) goto('jjbPlanLogAdd', { dutyDateStr: answer.params })
  else await alert('温馨提示', '该设备不支持交接班添加，请使用pad登录!')
}

async function confirmWithdrawal(row: LogRow) {
  // the next shift may have signed it since: its signature would stand under whatever is written then
  const detail = await orNothing(loading(() => findPlanLogDetail(row.id)))
  const signers = asList(detail?.t?.signList).map(({ name }) => name)
  const warnings = [
    // the list has the logs of all shifts
    row.createName && !isUser(row.createName) && `该日志由${row.createName}提交，撤回后请通知其重新提交。`,
    signers.length > 0 && `${signers.join('、')}已签名接班，修改后请通知其重新核对。`,
  ]
  const emphasis = warnings.filter(Boolean).join('') || undefined
  return confirm('撤回', '是否撤回该交接班日志?', { ok: '是', cancel: '否', emphasis })
}
async function jjbPlanLogReback(row: LogRow) {
  const what = { method: 'post', url: '/jjbPlanLog/jjbPlanLogReback', params: { id: row.id, status: 0 } } as const
  const answer = await busy('撤回中...', () => http(what))
  const done = ok(answer, '0')
  showToastTop(done ? '申请撤回日志成功!' : `申请撤回日志失败!${refusalText(answer)}`)
  return done
}

export const jjbPlanLogSearchListCtrl = () =>
  listScreen<LogRow>({
    title: '交接班日志',
    search: { placeholder: '请输入工作内容' },
    pages: ({ pageNo, text }) => logPages(pageNo, text),
    row: row => ({
      title: `${spokenTime(dutyDay(row))} 交接班日志`.trim(),
      right: statusNames[String(row.status)],
      tone: isSubmitted(row) ? 'good' : 'warn',
      lines: [row.createName && `交班人：${row.createName}`],
    }),
    open: goToDetail,
    actions: row => [
      isSubmitted(row) && {
        label: '撤回',
        look: 'aside',
        confirm: () => confirmWithdrawal(row),
        run: () => orShownAnew(() => jjbPlanLogReback(row)),
        after: 'reload',
      },
    ],
    buttons: () => [{ label: '新增', look: 'main', pale: !isTablet(), run: goToAdd }],
    back: goHome,
  })
