import type { EChartsCoreOption } from 'echarts/core'

/**
 * Charts of figures as servers send them, numbers or texts:
 *
 *     const rates = { name: '到位率', data: ['85.5%', '100%'], rate: '到位/总数' }
 *     const drawing = axisChart({ names: ['一班', '二班'], series: [rates] })
 *     <Chart v-bind="drawing" />
 *
 * `pieChart` draws shares, and `rings.ts` the small charts around one figure.
 */

/** What `Chart.vue` takes. */
export interface Drawing {
  option: EChartsCoreOption
  height: number
  /** There is nothing to draw, and that is said in its place. */
  empty?: boolean
  /** The chart as it was asked for, when it has tools: they draw it anew. */
  source?: AxisChart
  /** A chart of many names is drawn a part at a time: a phone has no canvas of that height. */
  pages?: { count: number; draw: (page: number) => Drawing }
}
/** The figures to read and to change, a switch between lines and bars, a reset, and saving as a picture. */
export type Tool = 'data' | 'shape' | 'restore' | 'save'

/** A figure of a server, as a number or as a text that begins with one; nothing where there is none. */
export function figure(value: unknown) {
  const number = parseFloat(String(value))
  return Number.isFinite(number) ? number : undefined
}

interface Heading {
  title?: string
  subtitle?: string
}
const headingHeight = ({ title, subtitle }: Heading) => (title ? 28 : 0) + (subtitle ? 24 : 0)
const heading = ({ title, subtitle }: Heading) => ({
  text: title,
  subtext: subtitle,
  left: 0,
  top: 0,
  itemGap: 6,
  textStyle: { fontSize: 17 },
  subtextStyle: { fontSize: 14, color: '#51606e' },
})
// names from the server stay text
const tooltip = { confine: true, renderMode: 'richText' }
/** The legend's lines on a narrow phone. */
const legendHeight = (names: string[]) =>
  26 * Math.ceil(names.reduce((width, name) => width + 44 + 14 * name.length, 0) / 300)
const inLegend = ({ name, rate }: Series) => (rate ? `${name}（${rate}）` : name)

export interface Series {
  name: string
  /** One figure for each name. */
  data: readonly unknown[] | undefined
  color?: string
  /** An area is a line over a filled one. Unless it says, a rate is a line and all else are bars. */
  shape?: 'bar' | 'line' | 'area'
  /** Percentages beside counts, and what they are the share of: "到位/总数". They have an axis of their own, and stand under the names. */
  rate?: string
  /** Nobody knows whether the server means 0.87 or 87 %: its rates are written as they came, without a sign. */
  asCame?: boolean
  /** A line marks its average, under this name: "平均值". */
  average?: string
  /** Its figures are written with so many decimals. */
  decimals?: number
  /** The legend does not name it. */
  unlisted?: boolean
}
export interface AxisChart extends Heading {
  names: readonly string[] | undefined
  series: Series[]
  /** The bars of one name lie end to end. */
  stacked?: boolean
  /** The names are days or months, and run along the bottom. Others stand one below the other, whatever their length. */
  time?: boolean
  unit?: string
  /** What stands at the axis of the names, of the figures and of the rates. */
  axes?: { names?: string; values?: string; rates?: string }
  /** What a tap on a name says, where the usual list of its figures will not do. */
  tip?: (name: string, figures: [series: string, value: number | string][]) => string
  /** All of them, or some. */
  tools?: true | readonly Tool[]
}

const signOf = ({ asCame }: Pick<Series, 'asCame'>) => (asCame ? '' : '%')
const percent = { max: ({ max }: { max: number }) => Math.max(100, Math.ceil(max) || 0), splitNumber: 2 }
/** So many characters of a name stand in one line. */
const nameWidth = 7
const namesOnPage = 50
const wrapped = (name: string) => name.match(new RegExp(`.{1,${nameWidth}}`, 'gu')) ?? ['']

/** Bars or lines over names. It grows with their number, and every figure can be read without a tap. */
export function axisChart(chart: AxisChart, page = 0): Drawing {
  const { stacked, time, unit = '', axes = {}, tip, tools } = chart
  const names = (Array.isArray(chart.names) ? chart.names : []).map(name => String(name ?? ''))
  const series = chart.series.map(one => ({ ...one, data: names.map((_, at) => figure(one.data?.[at])) }))
  const bars = series.filter(one => (one.shape ? one.shape === 'bar' : !one.rate))
  const rates = series.filter(one => one.rate)
  // the figures of a stack stand together at its end, as do those of lines that cross: none has room for its own
  const together = stacked ? bars : time || bars.length ? [] : series.filter(one => !one.rate)
  const exact = ({ data, decimals }: (typeof series)[number], at: number) =>
    (decimals ? data[at]?.toFixed(decimals) : data[at]) ?? '-'
  const written = (value?: number) => (value === undefined ? '' : `${value}${unit}`)
  const pageCount = time ? 1 : Math.ceil(names.length / namesOnPage)
  const first = page * namesOnPage
  const shown = time ? names : names.slice(first, first + namesOnPage)

  const nameLines = (at: number) => [
    ...wrapped(names[at]),
    ...rates.flatMap(one => (one.data[at] === undefined ? [] : `${exact(one, at)}${signOf(one)}`)),
  ]
  function labelOf(one: (typeof series)[number]) {
    if (one.rate && !time) return { show: false }
    const group = together.includes(one) ? together : [one]
    const text = (at: number) => group.map(({ data }) => written(data[at])).join(' / ')
    return {
      show: one === group.at(-1),
      position: time ? 'top' : 'right',
      formatter: ({ dataIndex }: { dataIndex: number }) => text(dataIndex),
    }
  }
  function drawn(one: (typeof series)[number]) {
    // the other pages' bars would be made though never seen: only an average needs their figures
    const needed = (at: number) => one.average || (at >= first && at < first + shown.length)
    // the end of a stack carries its figures, and so must be there
    return one.data.map((value, at) => (needed(at) ? (value ?? (stacked && bars.includes(one) ? 0 : null)) : null))
  }
  const nameAxis = {
    type: 'category',
    data: names,
    inverse: !time,
    ...(pageCount > 1 && { min: first, max: first + shown.length - 1 }),
    ...(!time && {
      name: axes.names,
      nameLocation: 'start',
      nameGap: 6,
      nameTextStyle: { align: 'right', padding: [0, 16] },
    }),
    triggerEvent: true,
    axisTick: { show: false },
    // the months of a year are all named; of more points the library names as many as fit
    axisLabel: time
      ? { fontSize: 13, ...(names.length > 4 && names.length <= 13 && { interval: 0, rotate: 45 }) }
      : {
          interval: 0,
          fontSize: 14,
          lineHeight: 17,
          formatter: (_: string, at: number) => nameLines(first + at).join('\n'),
        },
  }
  const valueAxes = [
    {
      type: 'value',
      name: axes.values,
      nameGap: 8,
      splitNumber: 3,
      minInterval: 1,
      ...(unit === '%' && percent),
      axisLabel: { formatter: `{value}${unit}`, hideOverlap: true },
    },
    ...rates.slice(0, 1).map(one => ({
      type: 'value',
      name: axes.rates,
      // over the names, under which the rates stand
      nameLocation: time ? 'end' : 'start',
      nameTextStyle: { verticalAlign: 'bottom', padding: [0, 8] },
      nameGap: 8,
      ...(one.asCame ? { splitNumber: 2 } : percent),
      splitLine: { show: false },
      axisLabel: { formatter: `{value}${signOf(one)}`, hideOverlap: true },
    })),
  ]
  const lines = shown.reduce((most, _, at) => Math.max(most, nameLines(first + at).length), 1)
  const rowHeight = Math.max(44, 17 * lines + 10, (stacked ? 1 : bars.length) * 20 + 16)
  const top = headingHeight(chart)
  const listed = series.filter(one => !one.unlisted)
  const plotTop = top + legendHeight(listed.map(inLegend)) + (rates.some(one => one.average) ? 40 : 22)
  return {
    source: tools && { ...chart, names },
    empty: !names.length,
    pages: pageCount > 1 ? { count: pageCount, draw: other => axisChart(chart, other) } : undefined,
    height: plotTop + (time ? 220 : shown.length * rowHeight + (rates.length ? 56 : 32)),
    option: {
      animation: false,
      title: heading(chart),
      legend: {
        data: listed.map(one => one.name),
        formatter: (name: string) => listed.filter(one => one.name === name).map(inLegend)[0],
        top,
        left: 0,
        textStyle: { fontSize: 14 },
      },
      tooltip: {
        ...tooltip,
        trigger: 'axis',
        axisPointer: { type: time ? 'line' : 'shadow' },
        formatter:
          tip &&
          (([{ dataIndex }]: { dataIndex: number }[]) =>
            tip(
              names[dataIndex],
              series.map(one => [one.name, exact(one, dataIndex)]),
            )),
      },
      grid: {
        // short names leave no room for the name of the rates above them
        left: axes.rates ? 20 : 4,
        right: time ? 24 : together.length > 1 ? 36 * together.length + 16 * unit.length : 52,
        top: plotTop,
        bottom: 4,
        containLabel: true,
      },
      xAxis: time ? nameAxis : valueAxes,
      yAxis: time ? valueAxes : nameAxis,
      series: series.map(one => ({
        name: one.name,
        type: bars.includes(one) ? 'bar' : 'line',
        data: drawn(one),
        color: one.color,
        stack: stacked && bars.includes(one) ? 'all' : undefined,
        barMaxWidth: 20,
        barGap: '10%',
        // a line of rates runs behind the bars and their figures, and leaves them the word
        z: one.rate ? 1 : 2,
        lineStyle: one.rate && bars.length ? { width: 1.5, opacity: 0.5 } : undefined,
        areaStyle: one.shape === 'area' ? { opacity: 0.4 } : undefined,
        [time ? 'yAxisIndex' : 'xAxisIndex']: one.rate ? 1 : 0,
        label: { fontSize: 14, color: '#14202b', textBorderColor: '#fff', textBorderWidth: 3, ...labelOf(one) },
        // a line would run through figures that stand at their bars or points
        labelLayout:
          (rates.length || !bars.length) && !time
            ? { x: '100%', dx: -6, align: 'right', verticalAlign: 'middle' }
            : { hideOverlap: time },
        markLine: one.average && {
          symbol: 'none',
          label: {
            position: 'start',
            distance: rates.length ? 24 : 5,
            formatter: `{b} {c}${one.rate ? signOf(one) : unit}`,
          },
          data: [{ type: 'average', name: one.average }],
        },
      })),
    },
  }
}

export interface Slice {
  name: string
  value: unknown
  color?: string
  /** It stands out of its ring. */
  pulled?: boolean
}
export interface PieChart extends Heading {
  /** What the figures count. */
  name: string
  slices: readonly Slice[] | undefined
  /** With a text in its middle it is a ring. */
  middle?: string
  /** The shares of another whole, as a ring around these. */
  around?: Pick<PieChart, 'name' | 'slices'>
  /** Shares are written with two decimals, also those of nothing. */
  exact?: boolean
  unit?: string
}

const sum = (slices: { value: number }[]) => slices.reduce((total, slice) => total + slice.value, 0)
function whole({ name, slices: given }: Pick<PieChart, 'name' | 'slices'>) {
  const slices = (Array.isArray(given) ? given : []).map((slice: Slice) => ({
    name: String(slice.name ?? ''),
    value: figure(slice.value) ?? 0,
    selected: slice.pulled,
    itemStyle: { color: slice.color },
  }))
  return { name, slices, total: sum(slices) }
}

/** Shares of a whole. Names and figures stand in the legend below, where they cannot lie over one another. */
export function pieChart(chart: PieChart): Drawing {
  const { middle, around, unit = '' } = chart
  const wholes = [chart, ...(around ? [around] : [])].map(whole)
  const shares = wholes.flatMap(({ slices, total }) => slices.map(slice => ({ ...slice, total })))
  function legend(of: string) {
    const named = shares.filter(share => share.name === of)
    const [value, total] = [sum(named), named[0]?.total]
    const percent = total > 0 && value > 0 ? (100 * value) / total : 0
    const share = chart.exact ? percent.toFixed(2) : total ? Number(percent.toFixed(1)) : undefined
    return `${of}  ${value}${unit}${share === undefined ? '' : `（${share}%）`}`
  }
  const top = headingHeight(chart) + 8
  const radius = 84
  const radii = around
    ? [
        [0, 0.6],
        [0.74, 1],
      ]
    : [[middle === undefined ? 0 : 0.68, 1]]
  const inMiddle = {
    text: middle,
    left: 'center',
    top: top + radius,
    padding: 0,
    textVerticalAlign: 'middle',
    textStyle: { fontSize: 20, lineHeight: 28 },
  }
  return {
    empty: !sum(shares) && middle === undefined,
    height: top + 2 * radius + 20 + 26 * shares.length,
    option: {
      animation: false,
      title: [heading(chart), ...(middle === undefined ? [] : [inMiddle])],
      legend: {
        orient: 'vertical',
        left: 'center',
        top: top + 2 * radius + 12,
        selectedMode: false,
        itemGap: 10,
        textStyle: { fontSize: 15 },
        formatter: legend,
      },
      tooltip: { ...tooltip, formatter: unit ? `{b}\n{c}${unit}` : '{a}\n{b}：{c}（{d}%）' },
      // a total of 0 is an empty ring, not equal shares
      series: wholes.flatMap(({ name, slices, total }, at) =>
        [slices, ...(total ? [] : [[]])].map(data => ({
          type: 'pie',
          name,
          center: ['50%', top + radius],
          radius: radii[at].map(share => share * radius),
          label: { show: false },
          selectedMode: around && 'single',
          selectedOffset: 6,
          stillShowZeroSum: false,
          data,
        })),
      ),
    },
  }
}
