import { context } from '@/core/context'
import { alert, confirm, loading } from '@/core/feedback'
import { http, type Params } from '@/core/http'
import { hasStored, withReason } from '@/core/refusals'
import { refuseLabel, scanLabel } from '@/domain/material/labels'
import { byId, saving } from '@/kit/saving'
import { listScreen, type ListScreen } from '@/kit/list'
import { getSubMaterialInfo } from '../inbound/requests'
import { anyContains, heldPage, type Holding, holdingLook, usedUp } from './requests'

/** An item in these states (`mcrDFlag`) takes sub-materials back: it is available, or some have been split off. */
const statesForReturns = [1, 6]

/** The user returns the rest of a quantity that he holds. All of it goes back at once, into an item of its material. */
export function subReturnCtrl() {
  const giveBack = saving({
    about: ({ id }: Holding) => id,
    // a colleague may have taken it over since
    prepare: held => screen.areAsShown([held]),
    async send(_held: Holding, params: Params) {
      const answer = await http({ method: 'post', url: '/Material/saveSubMaterial', params, timeout: 5000 })
      return (hasStored(answer, '0') && !!answer.t) || void alert('入库失败', withReason('请联系管理员', answer))
    },
    lookUp: byId(usedUp, ({ id, ckId, subDetail, materialInfo }: Holding) => ({
      id,
      ckId,
      mcrId: materialInfo?.mcrId,
      quantity: subDetail?.sMNum,
    })),
    settled: () => alert('入库成功', '物资已入库'),
  })

  async function subReturn(held: Holding) {
    const { id, subDetail, materialInfo } = held
    await alert('提示', '请扫描归还物资二维码')
    const label = await scanLabel()
    if (!label) return
    const into = await loading(() => getSubMaterialInfo({ twoCodeId: label.id }))
    if (!into?.material || !statesForReturns.includes(Number(into.material.mcrDFlag)))
      return refuseLabel('当前物资不可用')
    if (into.material.id !== materialInfo?.id) return void alert('物资类型不符', '请确认物资类型')
    const sMNum = subDetail?.sMNum
    const lines = [
      `当前物资：${into.mName ?? '未知'}`,
      `所处货位：${into.csName ?? '未知'}`,
      `库存数量：${into.sMNum ?? '未知'}`,
      `入库数量：${sMNum ?? '未知'}`,
    ]
    if (!(await confirm('请确认', lines.join('\n')))) return
    const params = {
      mCId: into.mCId,
      sMNum,
      operater: context.user.id,
      'subDetail.id': subDetail?.id,
      rkType: '03',
      'subDetail.lzId': id,
    }
    await giveBack(held, params)
    // where it was refused, somebody else may have the quantity by now: the list is renewed too
    await loading(screen.list.renew)
  }

  const screen: ListScreen<Holding> = listScreen<Holding>({
    title: '子物资归还',
    pages: ({ pageNo }) => heldPage(pageNo, { haveSub: '1' }),
    search: {
      placeholder: '物资名称、型号、品牌',
      finds: ({ materialInfo: info, rootName }, text) =>
        anyContains([info?.materialName, info?.bpbjModel, info?.brand, rootName], text),
    },
    row: holdingLook,
    actions: row => [{ label: '归还', look: 'main', run: () => subReturn(row) }],
  })
  return screen
}
