import { goto } from '@/core/screens'
import { counted, listScreen, serverPage } from '@/kit/list'
import { type CrossingPoint, searchFor, timeout } from './requests'

const report = (point: CrossingPoint) => goto('acrossCheckReport', { item: point.id, point })
const goToAddAcross = (lineId?: string) => goto('addAcrossCheck', { item: lineId })

/** The crossing points, page by page; a search brings all that it finds at once. */
export const acrossCheckCtrl = () =>
  listScreen<CrossingPoint>({
    title: '交跨排查',
    search: { placeholder: '输入交跨点名称' },
    pages: ({ pageNo, text }) =>
      serverPage(
        pageNo,
        text.trim()
          ? { ...searchFor(text), success: null }
          : { method: 'get', url: '/across/getAcrossPoints', timeout, success: '1', paging: counted(15) },
      ),
    row: ({ name, kydQz, spanName }) => ({
      title: name,
      lines: [kydQz && `跨越段：${kydQz}`, spanName && `被跨越物：${spanName}`],
    }),
    open: report,
    actions: point => [
      !!point.lineId && { label: '本线路新增', run: () => goToAddAcross(point.lineId) },
      { label: '排查上报', look: 'main', run: () => report(point) },
    ],
    buttons: () => [{ label: '新增交跨点', look: 'main', run: () => goToAddAcross() }],
  })
