import { context } from '@/core/context'
import { goto, gotoDetail } from '@/core/screens'
import { listScreen } from '@/kit/list/listScreen'
import { counted, serverPage } from '@/kit/list/serverPage'
import { type ReceiptLine, remaining } from './requests'

/** The lines of one purchase receipt. A push message names it by a text that begins with its id. */
export const rksqdmxCtrl = ({ item }: { item: { id: string } | string }) =>
  listScreen<ReceiptLine>({
    title: '物资入库详情页',
    pages: ({ pageNo }) =>
      serverPage(pageNo, {
        method: 'post',
        url: '/MeterialCKrecord/getrkApplicationFormDetail',
        params: { 'updateBy.id': context.user.id, rId: typeof item === 'string' ? item.split(',')[0] : item.id },
        timeout: pageNo === 1 ? 5000 : 15_000,
        success: '0',
        none: '1',
        paging: counted(5, { first: 0 }),
      }),
    row: line => ({
      title: line.materialName,
      ...(remaining(line) > 0
        ? { right: `待入库 ${remaining(line)}`, tone: 'warn' }
        : { right: '已入库', tone: 'good' }),
      lines: [
        [line.typeName, line.materialInfo?.brand, line.materialInfo?.specification].filter(Boolean).join(' · '),
        `申请数量：${line.rNum ?? 0}　已入库：${line.pNum ?? 0}`,
      ],
    }),
    actions(line) {
      if (remaining(line) <= 0) return []
      const rksqInfo = { ...line, rNum: remaining(line) }
      // where the line does not say whether its material has sub-materials, the scan will
      const whole = Number(line.materialInfo?.materialNum) === 1
      return [
        !whole && { label: '子物资补充', run: () => gotoDetail('subRk', { rksqInfo: line }) },
        { label: '物资入库', look: 'main', run: () => goto('wuziruku', { rkType: '01', rksqInfo }) },
      ]
    },
    renewsOnReturn: true,
  })
