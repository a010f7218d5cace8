import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { clearSpans, type SentSpan, spanLineIds, spanLines, storeSpans } from '@/domain/local/spans'
import { downloading, listOf } from '@/kit/download/download'
import { serverPage } from '@/kit/list'
import { downloadScreen, inTens } from './downloadScreen'

/** A line that the server offers. Its spans come with it: the download only stores them. */
interface SpanLine {
  lineId: string
  lineName?: string
  timeSpanList?: SentSpan[]
}

/** The spans with spacer rods, which are downloaded by line. */
export const offJgbDataCtrl = () =>
  downloadScreen<{ name: string; count: number }, SpanLine>({
    title: '数据更新',
    search: { placeholder: '请输入线路名称', nameOf: line => line.lineName },
    local: inTens(spanLines),
    lookOfLocal: line => ({ title: line.name, lines: [`间隔棒档距 ${line.count} 档`] }),
    clear: { question: '确认删除所有数据吗?', run: clearSpans, done: '删除数据成功', failed: '删除数据失败' },
    offers: () =>
      serverPage(1, {
        method: 'get',
        url: '/olvuTimeSpan/getOffLineTimeSpanList',
        params: { current: context.user.id },
        success: null,
      }),
    lookOfOffer: line => ({ title: line.lineName, lines: [`间隔棒档距 ${line.timeSpanList?.length ?? 0} 档`] }),
    idOf: line => line.lineId,
    idsOnPhone: spanLineIds,
    hindrance: line => !line.timeSpanList?.length && '暂无可下载的数据!',
    async download(line) {
      const done = await downloading(async run => {
        const spans = listOf(line.timeSpanList)
        await storeSpans(
          spans,
          spans.flatMap(span => listOf(span.timeSpanRecordList)),
          run.records,
        )
      })
      if (done) void alert('提示', '下载完成！')
      return done
    },
  })
