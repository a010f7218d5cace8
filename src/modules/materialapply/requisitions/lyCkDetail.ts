import { ref } from 'vue'
import { context } from '@/core/context'
import { alert, loading } from '@/core/feedback'
import { http } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { back, goHome } from '@/core/screens'
import { applicationLines } from '@/domain/material/applicationLines'
import { payloadOf, storeQuery } from '@/domain/material/labels'
import { listScreen } from '@/kit/list'

interface Outbound {
  materialName?: string
  specification?: string
  ckNum?: number | string
  pNum?: number | string
  materialDw?: string
  areaName?: string
}

/** What the store has issued for one requisition. The user can close the requisition here. */
export function lyCkDetailCtrl({ item: rId, messageId }: { item: string; messageId?: string }) {
  const isOpen = ref(true)
  async function closeR() {
    const answer = await loading(() =>
      http(storeQuery('/Material/closeRequisition', { userId: context.user.id, id: rId })),
    )
    if (!payloadOf(answer)) return alert('提示', refusalText(answer) || '申请单关闭失败！')
    isOpen.value = false
    void alert('关闭成功', '申请单关闭成功！')
  }
  return listScreen<Outbound>({
    title: '物资出库详情页',
    pages: ({ pageNo }) => applicationLines('out', rId, pageNo),
    row: row => ({
      title: row.materialName,
      right: row.ckNum === undefined ? undefined : `已出库 ${row.ckNum}${row.materialDw ?? ''}`,
      lines: [row.specification, row.areaName, row.pNum !== undefined && `拟发数量：${row.pNum}`],
    }),
    buttons: () => [
      isOpen.value && { label: '关闭申请单', look: 'danger', confirm: ['提示', '是否关闭该申请单？'], run: closeR },
    ],
    back: messageId ? goHome : back,
  })
}
