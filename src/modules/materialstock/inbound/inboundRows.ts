import { alert, confirm, loading, once, toast } from '@/core/feedback'
import { ok, RequestFailed } from '@/core/http'
import { makeId } from '@/core/ids'
import { whetherShown } from '@/core/screens'
import { asList } from '@/core/locals'
import { checkQrCode, flowState, payloadOf, getEwmIdByDname, type Label, refuseLabel } from '@/domain/material/labels'
import { scanCycle } from '@/domain/material/scanCycle'
import { enterInto, noteOf } from '@/kit/form'
import {
  getMaterialInfoQS,
  getMaterialInfoRK,
  getZyList,
  hasSubs,
  type InboundItem,
  type InboundRow,
  materidalRkList,
  type ReceiptLine,
  saveQrCodeRelation,
  tooMany,
} from './requests'

export const wayNames = { scan: '扫码入库', label: '贴码入库', plain: '无码入库' }
export type Way = keyof typeof wayNames

/** The `rkType` of items that were bought, that are handed back, and that go to the scrap store. */
export const [purchased, handedBack, scrapped] = ['01', '03', '06']
/**
 * The type for a labelled item; nothing where the store does not say. One that was never in store has a new label, or the
 * store knows the item, but no use of it.
 */
function typeOf(item: InboundItem & Partial<InboundRow>) {
  const { mdId, newLabel, checkFlag, useFlag } = item
  if (newLabel) return purchased
  if (mdId && (useFlag || flowState(item).moved === 'out')) return handedBack
  return mdId && checkFlag ? purchased : undefined
}

export interface Gathered {
  rows: InboundRow[]
  rkType: string
  way?: Way
  /** A free label that the user has scanned: he still has to name the material that it is stuck on. */
  held?: Label
}

const unitsOf = (item: InboundItem) => Number(item.materialNum) || 1
/** How much of a receipt's line the rows take. */
export const sNum = (rows: readonly InboundItem[]) => rows.reduce((sum, row) => sum + unitsOf(row), 0)

export const noPlace = { huoweiId: undefined, huoweiName: undefined, kuquId: undefined, kuquName: undefined }
/**
 * Where an item lay last. It goes back there, unless the user chooses another cargo space. Scrap never does: it would lie
 * among the tools that people use.
 */
async function placeOf({ mcrId }: InboundItem, rkType: string) {
  const info = await getMaterialInfoRK(mcrId)
  if (!info) return undefined
  const { csId: huoweiId, csName: huoweiName, sdNo, mAreaId: kuquId, mArea: kuquName } = info
  const layIn = huoweiId ?? ''
  return rkType === scrapped ? { ...noPlace, sdNo, layIn } : { huoweiId, huoweiName, sdNo, kuquId, kuquName, layIn }
}
/** Asks the store again about an item of a reopened draft. What the user has chosen stays. */
export async function lookUpAgain(row: InboundRow, rkType: string) {
  const { mdId, mdName, newLabel, zyList, layIn } = row
  const isLabelled = mdId && !newLabel
  const item = asList(payloadOf(await materidalRkList(isLabelled ? { mdId } : { id: row.id })))[0]
  if (!item) return
  const formerPlace = isLabelled && (await placeOf(item, rkType))
  // read only now: the user may have chosen a cargo space while the store was asked
  const { placed, huoweiId, huoweiName, kuquId, kuquName } = row
  Object.assign(row, item, { mdId, mdName }, formerPlace, { layIn })
  if (placed) Object.assign(row, { huoweiId, huoweiName, kuquId, kuquName })
  if (zyList) row.zyList = payloadOf(await getZyList(mdId!))
}

/**
 * Adds items to an inbound, by label or by name. With `line`, only items of its material are added, and no more than it
 * still lacks: here that is its `rNum`.
 */
export function inboundRows(form: () => Gathered, line?: ReceiptLine) {
  const isShown = whetherShown()
  /** Returns the row as it now stands in the form; nothing when the item was refused, which the user has been told. */
  function add(item: InboundItem & Partial<InboundRow>) {
    const { rows, rkType } = form()
    if (item.mdId && rows.some(row => row.mdId === item.mdId)) return void alert('提示', '该物资已扫描过')
    if (line && item.id !== line.mId) return void alert('物资不可用', '扫码物资非申请物资')
    if (line && sNum([...rows, item]) > Number(line.rNum)) return void alert('提示', tooMany(Number(line.rNum)))
    const row = { ...item, key: makeId(), isDamaged: '02', state: false }
    enterInto(form(), { rows: [...rows, row] })
    // until the user chooses one of the two, the first item tells them apart. What is for a receipt's `line` was bought
    const isOpen = !rows.length && !line && [purchased, handedBack].includes(rkType) && !noteOf(form(), 'rkType')?.field
    const type = isOpen && typeOf(row)
    if (type) enterInto(form(), { rkType: type })
    return form().rows.at(-1)
  }

  /** For sub-materials that come back: notes in the row who has them in use. */
  async function noteUsers(row: InboundRow, cId: string) {
    const answer = await getZyList(cId)
    row.zyList = payloadOf(answer)
    if (!isShown()) return
    if (ok(answer, '1')) void alert('提示', '该子物资没有流转给你')
    else if (ok(answer, '-1')) void alert('提示', '系统错误，暂不能入库')
  }
  async function addLabelled(item: InboundItem, label: Label) {
    await getMaterialInfoQS(item.mcrId) // the store wants to be asked this first; the answer does not matter
    const place = await placeOf(item, form().rkType)
    if (!place) return toast('没有该物资的入库信息', 'bottom')
    const ownLabel = { mdId: item.mdId || label.id, mdName: item.mdName || label.number }
    // other sub-materials may leave a box at any time
    const backFrom = hasSubs(item) ? undefined : item.ckId
    const row = add({ ...item, ...ownLabel, ...place, backFrom })
    if (row && hasSubs(row) && !line) void noteUsers(row, label.id)
    return row
  }
  /** Adds the item that bears a label. False when the label is on no item; any other refusal the user has been told. */
  async function addByLabel(label: Label) {
    const answer = await materidalRkList({ mdId: label.id })
    if (ok(answer, '-1')) return false
    const items = asList(payloadOf(answer))
    if (!items.length) refuseLabel('无对应物资')
    for (const item of items) {
      const row = await addLabelled(item, label)
      if (row) toast(`已添加：${item.materialName ?? label.number}`, 'bottom')
    }
    return true
  }

  /** Binds a free label to the material of the receipt's line, and adds that new item. */
  async function reBind(label: Label, { mId, materialName, rNum }: ReceiptLine) {
    if (sNum(form().rows) >= Number(rNum)) return alert('提示', tooMany(Number(rNum)))
    if (!(await confirm('提示', `该二维码暂未绑定物资，是否绑定为${materialName ?? '申请的物资'}？`))) return
    if (await loading(() => saveQrCodeRelation(mId, label.id))) await loading(() => addByLabel(label))
    else void alert('保存失败', '请确认参数')
  }

  async function takeLabel(label: Label) {
    if (await loading(() => addByLabel(label))) return
    if (form().rows.some(row => row.mdId === label.id)) return void alert('提示', '该物资已扫描过')
    if (!(await loading(() => checkQrCode(label.id)))) return toast('该二维码已使用过了！', 'bottom')
    if (line && form().way !== 'label') await reBind(label, line)
    else enterInto(form(), { held: label })
  }
  /** Returns those of the numbers whose items could not be asked for. */
  async function lookUpNumbered(numbers: readonly string[]) {
    const unanswered: string[] = []
    for (const number of numbers) {
      if (form().rows.some(row => row.mdName === number)) continue
      try {
        const id = await getEwmIdByDname(number)
        if (!id || !(await addByLabel({ id, number, remark: '' }))) refuseLabel(`${number}无对应物资`)
      } catch (failure) {
        if (!(failure instanceof RequestFailed)) throw failure
        unanswered.push(number)
      }
    }
    return unanswered
  }

  return {
    /** The scanner opens again after an item was added, until the receipt's line has all that it lacks. */
    saoma: scanCycle(async label => {
      const before = form().rows.length
      await takeLabel(label)
      return form().rows.length > before && (!line || sNum(form().rows) < Number(line.rNum))
    }),

    /** Adds one more item of a material. A free label that the user has scanned before is on this item. */
    addByName: once(async (id: string) => {
      if (!id) return void alert('提示', '请先选择物资！')
      if (form().way !== 'plain' && !form().held) return void alert('提示', '请先进行扫码！')
      const items = asList(payloadOf(await loading(() => materidalRkList({ id }))))
      if (!items.length) toast('没有该物资的入库信息', 'bottom')
      for (const item of items) {
        const { held } = form()
        const label = { mdId: held?.id, mdName: held?.number, newLabel: !!held, layIn: held && '' }
        if (add({ ...item, ...label })) form().held = undefined
      }
    }),

    /** Adds the items that an application names by the numbers of their labels. */
    async addNumbered(numbers: readonly string[]) {
      let left = numbers
      do left = await loading(() => lookUpNumbered(left))
      while (left.length && isShown() && (await confirm('提示', `${left.join('、')}未能添加。`, { ok: '重试' })))
    },
  }
}
