import { alert } from '@/core/feedback'
import type { Answer, Request } from '@/core/http'
import { clearDesignRows, designedLines, type DesignRow, sagColumns, storeDesignRows } from '@/domain/local/designSags'
import type { WireType } from '@/domain/measure/sag/rating'
import { chooseTower, getDesignSag, selectPreTower, type ServerSagSpan } from '@/domain/measure/sag/requests'
import { type Download, downloading, DownloadRefused } from '@/kit/download/download'
import { textOf } from '@/kit/form'
import { serverPage } from '@/kit/list'
import { downloadScreen } from './downloadScreen'

interface NewLine {
  xlid: string
  lineName?: string
}

/**
 * Downloads the design sags of a line. The server has no request for a whole line: each span is asked for as by the
 * online forms. Returns the number of spans with a wire that has no design sag at all: no measurement can be judged
 * there.
 */
export async function downloadDesignSags({ xlid, lineName }: NewLine, run: Download) {
  const ask = async <T>(request: Request) => (await run.ask<Answer<T | undefined>>(request))?.t
  const spansOfWire = async (wire: WireType) => (await chooseTower(ask, xlid, wire)).map(span => ({ wire, span }))
  const spans = (await Promise.all((['1', '2', '3'] as const).map(spansOfWire))).flat()
  if (!spans.length) throw new DownloadRefused('暂无可下载的数据!')

  /** The rows of one span, a row for each of its wires. */
  async function rowsOfSpan({ startTowerId: id, startTowerNo }: ServerSagSpan) {
    type TowerData = { bCTower?: { spanLength?: string; nominalHeight?: string } }
    const wiresHere = spans.filter(({ span }) => span.startTowerId === id)
    const [data, lengthBefore, ...sags] = await Promise.all([
      ask<TowerData>({ method: 'post', url: '/olvuTowerSlant/getTowerData', params: { id } }),
      selectPreTower(ask, xlid, startTowerNo),
      ...wiresHere.map(({ wire, span }) => getDesignSag(ask, id, span.endTowerId, wire)),
    ])
    return wiresHere.map(({ wire, span }, at) => {
      const row: DesignRow = {
        line_name: lineName,
        start_tower: id,
        end_tower: span.endTowerId,
        start_tower_no: startTowerNo,
        end_tower_no: span.endTowerNo,
        nominal_height: data?.bCTower?.nominalHeight,
        start_span_length: textOf(span.spanLengthSt) || textOf(data?.bCTower?.spanLength),
        end_span_length: `${lengthBefore},${textOf(span.spanLengthEd)}`,
        // a sag for each step of temperature
        ...Object.fromEntries(sagColumns.map((column, step) => [column, sags[at][step]])),
      }
      return { wire, row }
    })
  }
  const spanByTower = new Map(spans.map(({ span }) => [span.startTowerId, span]))
  const rows = []
  for (const span of spanByTower.values()) rows.push(...(await rowsOfSpan(span)))
  await storeDesignRows(xlid, rows)
  const withoutSag = rows.filter(({ row }) => !sagColumns.some(column => Number(row[column]) > 0))
  return new Set(withoutSag.map(({ row }) => row.start_tower)).size
}

/** The design sags of new lines, which are downloaded by line. */
export const offSagDataCtrl = () =>
  downloadScreen<{ name?: string; count: number }, NewLine>({
    title: '设计弧垂下载',
    local: designedLines,
    lookOfLocal: line => ({ title: line.name, lines: [`设计弧垂 ${line.count} 档`] }),
    clear: { question: '确认删除所有设计弧垂数据吗?', run: clearDesignRows, done: '删除数据成功' },
    offers: () =>
      serverPage(1, {
        method: 'get',
        url: '/olvuLineResistance/chooseLineNew',
        params: { status: '3' },
        success: null,
      }),
    lookOfOffer: line => ({ title: line.lineName }),
    idOf: line => line.xlid,
    idsOnPhone: async () => (await designedLines()).map(line => line.id),
    asksAgain: true,
    async download(line) {
      let withoutSag = 0
      const done = await downloading(async run => {
        withoutSag = await downloadDesignSags(line, run)
      })
      if (done)
        void alert('提示', withoutSag ? `下载完成！其中 ${withoutSag} 档缺少设计弧垂，无法判定。` : '下载完成！')
      return done
    },
  })
