import { alert, confirm, prompt, toast } from '@/core/feedback'
import { ok } from '@/core/http'
import { goto } from '@/core/screens'
import { judgeSave } from '@/domain/material/answers'
import { booking } from '@/kit/draft/booking'
import { isCount, lookup, scanLabel } from '@/domain/material/labels'
import { scanPerson } from '@/domain/material/person'
import { passes } from '@/kit/form/checks'
import { listScreen } from '@/kit/list/listScreen'
import { whileFull } from '@/kit/list/serverPage'
import {
  anyHolds,
  heldPage,
  type Holding,
  holdingLook,
  type Issued,
  issuedLook,
  issuedPage,
  isSub,
  quantityOf,
  signStatus,
  transferRequest,
} from './requests'

const isHolding = (row: Holding | Issued): row is Holding => 'materialInfo' in row || !('signStatus' in row)

/** Asks until a number other than 0 is given; nothing when the user gave up. */
async function askSplit(held: Holding): Promise<string | undefined> {
  const typed = (await prompt('请输入拆分数量', `输入值请小于${quantityOf(held)}`, { required: true }))?.trim()
  return typed !== undefined && Number(typed) === 0 ? askSplit(held) : typed
}

/** What the user holds and can pass on, and what the store has issued that he still has to sign for. */
export function qswzlbCtrl() {
  const book = booking()

  async function lzQrCode(held: Holding) {
    const outsider = !!held.enname?.includes('wldw')
    if (outsider && !isSub(held)) return void alert('提示', '外来单位人员不可流转！')
    const person = await scanPerson('/User/validateQrCode')
    if (!person) return
    if (person.enname === 'wldw') return void alert('提示', '不可流转给外来单位人员！')
    if (outsider && person.enname !== 'ckadmin') return void alert('提示', '只能流转给仓库管理员！')
    const what = `流转对象：${person.empName}\n流转物资：${held.materialInfo?.materialName}\n数量：${quantityOf(held)}`
    if (!(await confirm('请确认', what))) return
    if (judgeSave(await book(transferRequest(held, person.empId), held.id)) !== 'saved') return
    toast('流转成功！', 'bottom')
    return true
  }
  async function splitSubMaterial(held: Holding) {
    const splitNum = await askSplit(held)
    if (splitNum === undefined) return
    const checks = [
      [!isCount(splitNum), '请输入正整数！'],
      [Number(splitNum) >= Number(quantityOf(held)), '拆分数量大于物资数量！'],
    ] as const
    if (!passes(checks, 'alert')) return
    const answer = await book(
      lookup('/Material/splitSubMaterial', { id: held.id, splitNum: Number(splitNum) }),
      held.id,
    )
    if (answer !== undefined) toast(ok(answer, '0') ? '拆分成功！' : '拆分失败', 'bottom')
    return ok(answer, '0')
  }
  async function wzlz() {
    const label = await scanLabel()
    if (label) goto('qslz', { item: label.id, twoCodeName: label.number })
  }

  return listScreen<Holding | Issued>({
    title: '签收与流转',
    tabs: {
      items: [
        { code: 'held', label: '已持有' },
        { code: 'toSign', label: '待签收' },
      ],
    },
    pages: ({ pageNo, tab }) =>
      tab === 'held'
        ? heldPage(pageNo, {}, whileFull(20, { names: ['currentPage', 'pageNum'] }))
        : issuedPage(signStatus.waiting),
    key: row => row.id,
    renewsOnReturn: true,
    search: {
      placeholder: '物资名称、类型、型号、品牌',
      finds(row, text) {
        if (!isHolding(row)) return anyHolds([row.materialCode, row.rootName], text)
        const info = row.materialInfo
        return anyHolds([info?.materialName, info?.typeName, info?.bpbjModel, info?.brand], text)
      },
    },
    row: row => (isHolding(row) ? holdingLook(row) : issuedLook(row)),
    actions: row =>
      isHolding(row)
        ? [
            isSub(row) && { label: '拆分', run: () => splitSubMaterial(row), after: 'reload' },
            { label: '流转给他人', look: 'minor', run: () => lzQrCode(row), after: 'reload' },
          ]
        : [{ label: '去签收', look: 'main', run: () => goto('signLyDetail', { item: row }) }],
    buttons: () => [{ label: '扫码接收物资', icon: 'scan', look: 'main', run: wzlz }],
  })
}
