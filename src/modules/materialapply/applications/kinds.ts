import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { http, ok, tellNothing } from '@/core/http'
import { asList } from '@/core/locals'
import { returnTo } from '@/core/screens'
import { systemError } from '@/domain/material/answers'
import { isCount, lookup, type MaterialRecord } from '@/domain/material/labels'
import { format } from '@/kit/dates/format'
import { serverPage } from '@/kit/list/serverPage'
import { application } from './application'
import { inspections } from './indexes'
import { isStorekeeper, type Line, listed, type Paper, saving, scrapPage, withBothIds } from './papers'

declare module '@/core/context' {
  interface Context {
    /** The number of the scrap application that is being written; it is fetched once for each. */
    bfCode?: string
  }
}
const refuse = (text: string) => void alert('提示', text)
const byClock = (prefix: string) => async () => prefix + format(new Date(), 'yyyyMMddhhmmss')
/** A storekeeper's application enters the approval at a later step. */
const entry = () => (isStorekeeper() ? { operateType: '02', status: '03' } : { operateType: '01', status: '01' })
const noHead = { 2: '所选物资暂无归口部门负责人！' }

/** `wxsqPageType` "1" when the repair index has opened it. */
export const WxsqCtrl = ({ wxsqPageType }: { wxsqPageType?: '1' | '2' }) =>
  application({
    name: 'wxsq',
    title: '维修申请',
    scans: '扫描货位',
    async lookup(cId, lines) {
      const answer = await http<Line[]>(listed('getWzJcListByHw', { cId }))
      if (!ok(answer, '0')) return refuse(ok(answer, '-1') ? systemError : '该货位没有可申请的物资！')
      const further = asList(answer.t).filter(line => !lines.some(one => one.cId === line.cId))
      return further.length ? further : refuse('请勿可重复扫描同一货位！')
    },
    remarkTitle: '备注信息明细',
    empty: '申请物资不可为空！',
    remarkRequired: true,
    signs: { goFlag: '3' },
    number: byClock('WX'),
    latest: () => serverPage(1, { ...listed('wxglIndexList', { applicant: context.user.id }), success: '0' }),
    request({ lines, mcode, remark }, common) {
      const { operateType, status: sstatus } = entry()
      return saving('saveWxSq', { materialWxInfoList: lines, mcode, sstatus, operateType, remark, ...common })
    },
    refusals: noHead,
    leave: () => returnTo(wxsqPageType === '1' ? 'wxgl' : 'wxshlb2'),
  })

const notInspected: Record<string, string | undefined> = {
  1: '该码暂未绑定物资！',
  2: '该物资暂未入库或不可用,无法申请检测！',
  3: '该物资暂不可用！',
  '-1': systemError,
  '-5': '子物资不允许检测申请！',
}
/** With `item` it repeats that application, for the lines `wzList`. */
export const JcsqCtrl = ({ item, wzList = [] }: { item?: Paper; wzList?: Line[] }) =>
  application({
    name: `jcsq${item?.id ?? ''}`,
    title: '检测申请',
    scans: '扫描物资',
    begins: { lines: wzList },
    async lookup(cId, lines) {
      if (lines.some(line => line.cId === cId)) return refuse('该物资已存在！')
      const answer = await http<Line | undefined>(listed('getWzMessage', { cId }))
      if (!ok(answer, '0') || !answer.t) return refuse(notInspected[String(answer.status)] ?? notInspected[3]!)
      const line = withBothIds(answer.t)
      return lines.some(one => line.mcId && withBothIds(one).mcId === line.mcId) ? refuse('该物资已存在！') : [line]
    },
    remarkTitle: '请填写备注信息！',
    remarkCancel: '返回',
    empty: '检测物资不可为空！',
    remarkRequired: true,
    signs: { goFlag: '1' },
    number: byClock('JC'),
    latest: () => inspections(1),
    request: ({ lines, mcode, remark }, common) =>
      saving(`saveJcSq?mcode=${mcode}`, { materialInfoList: lines, mcode, jcRemarks: remark, ...common }),
    refusals: { 1: '保存失败，请重新操作！' },
    leave: () => returnTo('jcgl'),
  })

const notScrapped: Record<string, string | undefined> = {
  '01': '该物资在用，暂不可申请报废！',
  '02': '该物资已报废，暂不可申请报废！',
  '03': '该物资正在维修，暂不可重复申请！',
  '04': '该物资检测中，暂不可申请报废！',
  '05': '该物资已使用，暂不可申请报废！',
}
/** Why the item with that label cannot be scrapped; nothing when it can. */
async function scrapRefusal(cId: string) {
  try {
    const answer = await http<MaterialRecord | undefined>({ ...lookup('/Material/findRkSqList', { cId }), quiet: true })
    if (!ok(answer, '0') || !answer.t) return '该二维码暂未绑定物资！'
    const { useFlag = '', checkFlag } = answer.t
    if (useFlag !== '06') return notScrapped[useFlag] ?? '该物资未入库，暂不可申请报废！'
    if (checkFlag === '02') return '物资正在审核中！'
  } catch (failure) {
    tellNothing(failure, () => refuse('系统内部错误！'))
    throw failure
  }
}
async function scrapLines(mdId: string, lines: readonly Line[]) {
  const refusal = await scrapRefusal(mdId)
  if (refusal) return refuse(refusal)
  const answer = await http<Line[]>(lookup('/Material/bfsqList', { mdId }))
  if (!ok(answer, '0')) return refuse(answer.flag || systemError)
  const all = [...lines]
  for (const line of asList(answer.t)) {
    // the lines of the first scan are not compared with each other
    if (lines.length && line.materialTypeObject?.deptIds !== all[0].materialTypeObject?.deptIds)
      refuse('该物资报废申请，最多只能包含一种归口部门物资！')
    else if (lines.length && line.mcrId && all.some(one => one.mcrId === line.mcrId)) refuse('该物资已经扫描了！')
    else all.push({ ...line, indexNum: (all.at(-1)?.indexNum ?? 0) + 1 })
  }
  return all.slice(lines.length)
}
async function quantityRefusal({ mcrId, subZwzamount }: Line) {
  if (!isCount(subZwzamount)) return '报废数量须为正整数！'
  const request = { ...lookup('/MaterialTwo/bfChildAmount', { mcrId, subZwzamount }), method: 'post' } as const
  const answer = await http<{ message?: string } | undefined>(request)
  if (!ok(answer, '0')) return answer.t?.message || systemError
}
async function getMaxNum() {
  const day = `BF${format(new Date(), 'yyyyMMdd')}`
  // that of an earlier day may be a colleague's by now
  const isOfToday = () => context.bfCode?.startsWith(day)
  if (isOfToday()) return context.bfCode
  const { t } = await http<{ scrapNum?: string | number } | undefined>(lookup('/Material/getMaxNum'))
  if (!isOfToday()) context.bfCode = t?.scrapNum == null ? undefined : day + t.scrapNum
  return context.bfCode
}
/** An application keeps the number that it was given: the server may have it, also when its answer got lost. */
async function takeNumber() {
  const number = await getMaxNum()
  context.bfCode = undefined
  return number
}

export function BfsqCtrl() {
  const screen = application({
    name: 'bfsq',
    title: '报废申请',
    scans: '扫描物资',
    lookup: scrapLines,
    remarkTitle: '备注信息明细',
    empty: '报废物资不可为空！',
    signs: { goFlag: '1', name: '报废申请' },
    // its line is there from the beginning: what came late would push down the buttons
    shownNumber: () => context.bfCode ?? '—',
    number: takeNumber,
    latest: () => scrapPage(1, 'bfglIndexList', 50),
    async validateValue(line) {
      const refusal = await quantityRefusal(line)
      if (refusal) refuse(refusal)
      return !refusal
    },
    request({ lines, mcode: mCode, remark }, common) {
      const { operateType, status: sStatus } = entry()
      return saving('saveBfsq', { materialBfInfoList: lines, mCode, operateType, sStatus, remark, ...common })
    },
    saved: ['0', '1'],
    refusals: noHead,
    leave() {
      context.bfCode = undefined
      returnTo('bfshlb2')
    },
  })
  // a resumed draft has its number already
  if (!screen.draft.form.mcode) void getMaxNum()
  return screen
}
