/*
 * Sets up two application forms, for repair and for inspection, as settings for `application`. A
 * scanned code goes to `linesOf` together with the lines already on the form, and comes back as
 * new lines or as a refusal with its text. On saving, `request` places lines, number and remark
 * under the names that its own endpoint uses.
 */
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { returnTo } from '@/core/screens'
import { materialRows, systemError } from '@/domain/material/answers'
import { format } from '@/kit/dates/format'
import { application, type Found } from './application'
import { stillUsable } from './paperContent'
import { isStorekeeper, type Line, type Paper, withBothIds } from './papers'
import { inspectionPage, listRequest, ofUser, saveRequest } from './requests'

export const refused = (text: string): Found => ({ refusals: [text] })
/**
 * The clock is read at each call of the inner function, not when the form is set up.
 * `byClock('WX')` gives WX and fourteen digits.
 */
const byClock = (prefix: string) => async () => prefix + format(new Date(), 'yyyyMMddhhmmss')
/** A storekeeper's application enters the approval at a later step. */
export const firstStep = () =>
  isStorekeeper() ? { operateType: '02', status: '03' } : { operateType: '01', status: '01' }
export const noDepartmentHead = { 2: '所选物资暂无归口部门负责人！' }

/** An application for repair. `wxsqPageType` is "1" when the list "维修管理" has opened it. */
export const wxsqCtrl = ({ wxsqPageType }: { wxsqPageType?: '1' | '2' }) =>
  application({
    name: 'wxsq',
    title: '维修申请',
    scanButton: '扫描货位',
    // One scan can bring several lines. Those whose `cId` is already on the form are dropped: with
    // A there and A and B answered, B alone is added. The scan is refused if none is left.
    async linesOf(cId, lines) {
      const answer = await http<Line[]>(listRequest('getWzJcListByHw', { cId }))
      if (!ok(answer, '0')) return refused(ok(answer, '-1') ? systemError : '该货位没有可申请的物资！')
      const further = asList(answer.t).filter(line => !lines.some(({ cId }) => cId === line.cId))
      return further.length ? { lines: further } : refused('请勿可重复扫描同一货位！')
    },
    remarkTitle: '备注信息明细',
    empty: '申请物资不可为空！',
    remarkRequired: true,
    signs: { goFlag: '3' },
    number: byClock('WX'),
    latest: () => materialRows(listRequest('wxglIndexList', ofUser())),
    request({ lines, mcode, remark }, common) {
      const { operateType, status: sstatus } = firstStep()
      return saveRequest('saveWxSq', { materialWxInfoList: lines, mcode, sstatus, operateType, remark, ...common })
    },
    success: '0',
    refusals: noDepartmentHead,
    // Any value but "1", a missing one included, leads to `wxshlb2`.
    leave: () => returnTo(wxsqPageType === '1' ? 'wxgl' : 'wxshlb2'),
  })

/**
 * Keyed by the status as text, so -1 finds '-1'. A status without an entry gets the text of 3, and
 * so does a successful answer without an item, as 0 has no entry.
 */
const notInspected: Record<string, string | undefined> = {
  1: '该码暂未绑定物资！',
  2: '该物资暂未入库或不可用,无法申请检测！',
  3: '该物资暂不可用！',
  '-1': systemError,
  '-5': '子物资不允许检测申请！',
}
/** An application for inspection. With `item` it repeats that application, and begins with its lines `wzList`. */
export const jcsqCtrl = ({ item, wzList = [] }: { item?: Paper; wzList?: Line[] }) =>
  application({
    name: `jcsq${item?.id ?? ''}`,
    title: '检测申请',
    scanButton: '扫描物资',
    repeats: wzList,
    stillFree: item && (() => stillUsable(item.id)),
    // Duplicates are looked for twice. Comparing `cId` first spares a request; comparing `mcId`
    // afterwards finds an item that is already there under another `cId`. Known lines pass through
    // `withBothIds` too, since they may carry `mcid` alone. A line with neither id skips the
    // second check.
    async linesOf(cId, lines) {
      if (lines.some(line => line.cId === cId)) return refused('该物资已存在！')
      const answer = await http<Line | undefined>(listRequest('getWzMessage', { cId }))
      if (!ok(answer, '0') || !answer.t) return refused(notInspected[String(answer.status)] ?? notInspected[3]!)
      const line = withBothIds(answer.t)
      const isKnown = !!line.mcId && lines.some(known => withBothIds(known).mcId === line.mcId)
      return isKnown ? refused('该物资已存在！') : { lines: [line] }
    },
    remarkTitle: '请填写备注信息！',
    remarkCancel: '返回',
    empty: '检测物资不可为空！',
    remarkRequired: true,
    signs: { goFlag: '1' },
    number: byClock('JC'),
    latest: () => inspectionPage(1),
    // The number goes out both in the query and in the body. `common` is spread last, so its
    // members win over those of the same name.
    request: ({ lines, mcode, remark }, common) =>
      saveRequest(`saveJcSq?mcode=${mcode}`, { materialInfoList: lines, mcode, jcRemarks: remark, ...common }),
    success: '0',
    refusals: { 1: '保存失败，请重新操作！' },
    leave: () => returnTo('jcgl'),
  })
