import { context } from '@/core/context'
import { goto } from '@/core/screens'
import { severalLines, userLines } from '@/domain/pick/userLines'
import { figure } from '@/kit/chart/charts'
import { listFilter } from '@/kit/filter/listFilter'
import { listScreen } from '@/kit/list'
import { rateCodes } from './assumed'
import { colors, type Figure, getXsSumTj, openTowers, type RateRow, type Ring, ringsOf } from './rates'

/** What differs between the lists of lines with their rates. */
interface LineRates {
  title: string
  /** Which rates the server sends: "2" all of them, or one of `rateCodes`. */
  tjtype: string
  timeout: number
  linesTimeout?: number
  /** At first only this line is listed. */
  lineId?: string
  rings(row: RateRow): Ring[]
  open(row: RateRow): unknown
}
const ofLine = (item: RateRow) => ({ item, lineId: item.lineId ?? '' })

/** All patrols: on the whole, by kind, and by camera. */
function byLine(): LineRates {
  const openMajor = (row: RateRow, label: string, major: string) => () =>
    openTowers('xsMajorTowerDetail', `${label}巡视`, { ...ofLine(row), major })
  const open = (row: RateRow) => openTowers('xsTowerDetail', row.lineName ?? '', ofLine(row))
  return {
    title: '线路巡视统计',
    tjtype: '2',
    timeout: 15_000,
    open,
    rings(row) {
      const opens = [
        () => open(row),
        openMajor(row, '专业', '1'),
        openMajor(row, '专项', '2'),
        () => goto('wpWeixunDetail', { item: { lineId: row.lineId } }),
      ]
      const rings = ringsOf(row, [row.zywxs, row.zyyxs], [row.zxwxs, row.zxyxs])
      return rings.map((ring, at) => ({ ...ring, open: opens[at] }))
    },
  }
}
/** Only the patrols by machine, or only those on foot. */
function byMeans(tjtype: string): LineRates {
  const machineFlag = tjtype === rateCodes.machine ? '1' : '0'
  const ring = (row: RateRow, label: string, color: string, rate: Figure | undefined, major: string): Ring => ({
    label,
    color,
    rest: 100 - Math.trunc(figure(rate) ?? 0),
    done: rate,
    middle: figure(rate) === undefined ? undefined : `${String(rate).replace('%', '')}%`,
    open: () => openTowers('xsMajorTowerDetail', `${label}巡视`, { ...ofLine(row), major, machineFlag }),
  })
  return {
    title: machineFlag === '1' ? '机巡巡视率' : '人巡巡视率',
    tjtype,
    timeout: 25_000,
    linesTimeout: 25_000,
    lineId: context.xsTjLineId,
    rings: row => [
      ring(row, '专业', colors.professional, row.zyxsl, '1'),
      ring(row, '专项', colors.specialised, row.zxxsl, '2'),
    ],
    open: row => openTowers('xsTowerDetail', row.lineName ?? '', { ...ofLine(row), machineFlag }),
  }
}
/** Only the professional patrols, or only the specialised ones. */
function byMajor(tjtype: string): LineRates {
  const major = tjtype === rateCodes.professional ? '1' : '2'
  return {
    title: major === '1' ? '专业巡视率' : '专项巡视率',
    tjtype,
    timeout: 15_000,
    lineId: context.xsTjLineId,
    rings: () => [],
    open: row => openTowers('xsMajorTowerDetail', row.lineName ?? '', { ...ofLine(row), major }),
  }
}
const lists = { byLine, byMeans, byMajor }
export interface LineRatesParams {
  list: keyof typeof lists
  /** Which kind of patrol: one of `rateCodes`. `byLine` lists all kinds, and does not read it. */
  jrTjtype: string
}

/** The rows with the names of their lines. Where the server sends ids alone, the user's list of lines has the names. */
async function named(rows: RateRow[], timeout?: number) {
  if (rows.every(row => row.lineName)) return rows
  const lines = await userLines('', timeout)
  const nameOf = ({ lineId }: RateRow) => lines?.find(line => line.value === lineId)?.label
  return rows.map(row => ({ ...row, lineName: row.lineName ?? nameOf(row) }))
}

/** The lines with their patrol rates. */
export function lineRatesCtrl({ list, jrTjtype }: LineRatesParams) {
  const { title, tjtype, timeout, linesTimeout, lineId, rings, open } = lists[list](jrTjtype)
  let hasSearched = false
  const filter = listFilter(
    [{ key: 'voltageGrade', label: '电压等级', dict: 'VOLTAGE_GRADE' }, severalLines(linesTimeout)],
    {
      resetSearches: true,
      search: () => (hasSearched = true),
      start: lineId ? { lineIds: lineId, lineNames: '台账中查看的线路' } : {},
    },
  )
  const screen = listScreen<RateRow>({
    title,
    // also where the page of one station has led here
    note: ({ lineIds }) => !lineIds && '全部运检站的线路',
    filter,
    async pages({ conditions }) {
      const rows = await getXsSumTj({ tjtype, ...(hasSearched ? conditions : { lineIds: lineId }) }, timeout)
      return { rows: await named(rows, linesTimeout), more: false }
    },
    row: row => ({ title: row.lineName, right: String(row.gtddl ?? ''), withControls: true }),
    open,
  })
  return { screen, rings }
}
