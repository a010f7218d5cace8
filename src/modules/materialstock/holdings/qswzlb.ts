import { alert, confirm, loading, prompt, toast } from '@/core/feedback'
import { http } from '@/core/http'
import { hasStored, withReason } from '@/core/refusals'
import { goto } from '@/core/screens'
import { materialSave } from '@/domain/material/answers'
import { isCount, storeQuery, scanLabel } from '@/domain/material/labels'
import { scanPerson } from '@/domain/material/person'
import { byId, saving } from '@/kit/saving'
import { listScreen, type ListScreen, type Rows, whileFull } from '@/kit/list'
import { passes } from '@/kit/form'
import { orNothing } from '@/kit/load'
import {
  anyContains,
  heldPage,
  type Holding,
  holdingLook,
  type Issued,
  issuedLook,
  issuedPage,
  isSub,
  listedHoldings,
  mine,
  passedTo,
  quantityOf,
  signStatus,
  transferRequest,
} from './requests'

// a holding may come without its `materialInfo`; what is to be signed for always has a `signStatus`
const isHolding = (row: Holding | Issued): row is Holding => 'materialInfo' in row || !('signStatus' in row)

/** Asks how many to split off, and asks again if the answer is 0. Nothing when the user gave up. */
async function askSplit(held: Holding): Promise<string | undefined> {
  const quantity = quantityOf(held)
  const limit = quantity === undefined ? '' : `输入值请小于${quantity}`
  const typed = (await prompt('请输入拆分数量', limit, { required: true, inputmode: 'numeric' }))?.trim()
  const isZero = typed !== undefined && Number(typed) === 0
  return isZero ? askSplit(held) : typed
}

/**
 * Looks up whether a split that got no answer was made. If it was, the user holds only the quantity `left`; if not, he
 * still holds the quantity `before`.
 */
async function splitOf({ id, before, left }: { id: string; before: number; left: number }): Promise<Rows<Holding>> {
  const unknown = { refused: '' }
  const holding = (await listedHoldings(mine())).rows?.find(row => row.id === id)
  if (!holding) return unknown
  const quantity = Number(quantityOf(holding))
  if (quantity === left) return { rows: [holding] }
  return quantity === before ? { rows: [] } : unknown
}

interface Receiver {
  empId: string
  empName?: string
}
/** What the user holds and can pass on, and what the store has issued that he still has to sign for. */
export function qswzlbCtrl() {
  // a colleague may have taken it over since
  const isStillHeld = (held: Holding) => screen.areAsShown([held])
  const pass = saving({
    about: ({ id }: Holding) => id,
    decision: (_held, { empName = '' }) => `流转给${empName}`,
    prepare: isStillHeld,
    send: (held: Holding, to: Receiver) => materialSave(transferRequest(held, to.empId), { success: '0' }),
    lookUp: byId(passedTo, ({ id, ckId, materialInfo }: Holding, { empId: receiver }: Receiver) => ({
      id,
      ckId,
      mcrId: materialInfo?.mcrId,
      receiver,
    })),
    // an earlier try may have arrived, and somebody else have the item
    settled: (_saved, _held, { empName = '' }) => toast(`流转成功！接收人：${empName}`, 'bottom'),
  })
  const split = saving({
    about: ({ id }: Holding) => id,
    prepare: isStillHeld,
    async send({ id }: Holding, splitNum: number) {
      const answer = await http(storeQuery('/Material/splitSubMaterial', { id, splitNum }))
      return hasStored(answer, '0') || void toast(withReason('拆分失败', answer), 'bottom')
    },
    lookUp: byId(splitOf, (held: Holding, splitNum: number) => {
      const before = Number(quantityOf(held))
      return { id: held.id, before, left: before - splitNum }
    }),
    settled: () => toast('拆分成功！', 'bottom'),
  })

  async function lzQrCode(held: Holding) {
    const isOutsider = !!held.enname?.includes('wldw')
    if (isOutsider && !isSub(held)) return void alert('提示', '外来单位人员不可流转！')
    const person = await scanPerson('/User/validateQrCode')
    if (!person) return
    if (person.enname === 'wldw') return void alert('提示', '不可流转给外来单位人员！')
    if (isOutsider && person.enname !== 'ckadmin') return void alert('提示', '只能流转给仓库管理员！')
    const lines = [
      `流转对象：${person.empName ?? '未知'}`,
      `流转物资：${held.materialInfo?.materialName ?? '未知'}`,
      `数量：${quantityOf(held) ?? '未知'}`,
    ]
    if (!(await confirm('请确认', lines.join('\n')))) return
    await pass(held, { empId: person.empId, empName: person.empName })
    // where it was refused, somebody else may have the item by now: the list is renewed too
    await loading(screen.list.renew)
  }
  async function splitSubMaterial(held: Holding) {
    const splitNum = await askSplit(held)
    if (splitNum === undefined) return
    const checks = [
      [!isCount(splitNum), '请输入正整数！'],
      [Number(splitNum) >= Number(quantityOf(held)), '拆分数量大于物资数量！'],
    ] as const
    if (!passes(checks, 'alert')) return
    await split(held, Number(splitNum))
    await loading(screen.list.renew)
  }
  async function wzlz() {
    const label = await scanLabel()
    if (label) goto('qslz', { item: label.id, twoCodeName: label.number })
  }

  const screen: ListScreen<Holding | Issued> = listScreen<Holding | Issued>({
    title: '签收与流转',
    tabs: {
      items: [
        { code: 'held', label: '已持有' },
        { code: 'toSign', label: '待签收', due: true },
      ],
      async counts({ length }, tab) {
        if (tab === 'toSign') return { toSign: length || undefined }
        const waiting = await orNothing(issuedPage(signStatus.waiting, true))
        return waiting?.rows ? { toSign: waiting.rows.length || undefined } : undefined
      },
    },
    // the server calls the size of a page `pageNum`
    pages: ({ pageNo, tab }) =>
      tab === 'held'
        ? heldPage(pageNo, {}, whileFull(20, { names: ['currentPage', 'pageNum'] }))
        : issuedPage(signStatus.waiting),
    key: row => row.id,
    search: {
      placeholder: '物资名称、类型、型号、品牌',
      finds(row, text) {
        if (!isHolding(row)) return anyContains([row.materialCode, row.rootName], text)
        const info = row.materialInfo
        return anyContains([info?.materialName, info?.typeName, info?.bpbjModel, info?.brand], text)
      },
    },
    row: row => (isHolding(row) ? holdingLook(row) : issuedLook(row)),
    actions: row =>
      isHolding(row)
        ? [
            isSub(row) && { label: '拆分', run: () => splitSubMaterial(row) },
            { label: '流转给他人', look: 'minor', run: () => lzQrCode(row) },
          ]
        : [{ label: '去签收', look: 'main', run: () => goto('signLyDetail', { item: row }) }],
    buttons: () => [{ label: '扫码接收物资', icon: 'scan', look: 'main', run: wzlz }],
  })
  return screen
}
