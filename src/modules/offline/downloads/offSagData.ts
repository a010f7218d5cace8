import { alert } from '@/core/feedback'
import type { Answer, Request } from '@/core/http'
import { clearDesignRows, designedLines, type DesignRow, sagColumns, storeDesignRows } from '@/domain/local/designSags'
import { chooseTower, getDesignSag, selectPreTower, type ServerSagSpan } from '@/domain/measure/sag/requests'
import { type Download, downloading, DownloadRefused } from '@/kit/download/download'
import { textOf } from '@/kit/form/fields'
import { serverPage } from '@/kit/list/serverPage'
import { downloadScreen } from './downloadScreen'

interface NewLine {
  xlid: string
  lineName?: string
}

/**
 * The server has no request for a whole line: each span is asked for as the online forms do, its wires together.
 * Answers at how many spans a wire has no design sag at all: nothing can be saved there.
 */
export async function downloadDesignSags({ xlid, lineName }: NewLine, run: Download) {
  const ask = async <T>(request: Request) => (await run.ask<Answer<T | undefined>>(request))?.t
  const wires = await Promise.all(
    (['1', '2', '3'] as const).map(async wire => (await chooseTower(ask, xlid, wire)).map(span => ({ wire, span }))),
  )
  if (!wires.flat().length) throw new DownloadRefused('暂无可下载的数据!')

  async function rowsFrom({ startTowerId: id, startTowerNo }: ServerSagSpan) {
    type TowerData = { bCTower?: { spanLength?: string; nominalHeight?: string } }
    const strung = wires.flat().filter(({ span }) => span.startTowerId === id)
    const [data, before, ...sags] = await Promise.all([
      ask<TowerData>({ method: 'post', url: '/olvuTowerSlant/getTowerData', params: { id } }),
      selectPreTower(ask, xlid, startTowerNo),
      ...strung.map(({ wire, span }) => getDesignSag(ask, id, span.endTowerId, wire)),
    ])
    return strung.map(({ wire, span }, at) => {
      const row: DesignRow = {
        line_name: lineName,
        start_tower: id,
        end_tower: span.endTowerId,
        start_tower_no: startTowerNo,
        end_tower_no: span.endTowerNo,
        nominal_height: data?.bCTower?.nominalHeight,
        start_span_length: textOf(span.spanLengthSt) || textOf(data?.bCTower?.spanLength),
        end_span_length: `${before},${textOf(span.spanLengthEd)}`,
        ...Object.fromEntries(sagColumns.map((column, mark) => [column, sags[at][mark]])),
      }
      return { wire, row }
    })
  }
  const firstOfTower = new Map(wires.flat().map(({ span }) => [span.startTowerId, span]))
  const rows = []
  for (const span of firstOfTower.values()) rows.push(...(await rowsFrom(span)))
  await storeDesignRows(xlid, rows)
  const bare = rows.filter(({ row }) => !sagColumns.some(column => Number(row[column]) > 0))
  return new Set(bare.map(({ row }) => row.start_tower)).size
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
      let bare = 0
      const done = await downloading(async run => {
        bare = await downloadDesignSags(line, run)
      })
      if (done) void alert('提示', bare ? `下载完成！其中 ${bare} 档缺少设计弧垂，无法判定。` : '下载完成！')
      return done
    },
  })
