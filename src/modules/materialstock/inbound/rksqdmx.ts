import { goto, gotoDetail } from '@/core/screens'
import { listScreen, type ListScreen } from '@/kit/list'
import { currentRow } from '../currentRow'
import { type ReceiptLine, receiptLines, remaining } from './requests'

/** The lines of one purchase receipt. A push message opens it with a text that begins with the receipt's id. */
export function rksqdmxCtrl({ item }: { item: { id: string } | string }) {
  /** Opens a form for a line, as the server has it now, unless all of it has come in meanwhile. */
  async function enter(shown: ReceiptLine, open: (line: ReceiptLine) => unknown) {
    const line = await currentRow(screen.list, shown, 'mId', 'rNum')
    if (line && remaining(line) > 0) await open(line)
  }
  const screen: ListScreen<ReceiptLine> = listScreen<ReceiptLine>({
    title: '物资入库详情页',
    pages: ({ pageNo }) => receiptLines(typeof item === 'string' ? item.split(',')[0] : item.id, pageNo),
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
      // a line without this number may have sub-materials: the scan will tell
      const hasNoSubs = Number(line.materialInfo?.materialNum) === 1
      return [
        !hasNoSubs && { label: '子物资补充', run: () => enter(line, now => gotoDetail('subRk', { rksqInfo: now })) },
        {
          label: '物资入库',
          look: 'main',
          run: () => enter(line, now => goto('wuziruku', { rkType: '01', rksqInfo: { ...now, rNum: remaining(now) } })),
        },
      ]
    },
  })
  return screen
}
