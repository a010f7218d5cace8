import {
  type AxisChart,
  type Drawing,
  figure,
  hasBarsOnly,
  heading,
  headingHeight,
  legendHeight,
  type Series,
  tooltip,
} from './drawing'

/** Bars or lines for each name. Days and months (`time`) run from left to right, other names one below the other. */
export const axisChart = (chart: AxisChart, page = 0): Drawing =>
  chart.time ? alongTime(chart) : belowEachOther(chart, page)

// ---- what both have in common ----------------------------------------------------------------------------------

/** The sign after rates; none where they are shown as the server sent them. */
const signOf = ({ asCame }: Pick<Series, 'asCame'>) => (asCame ? '' : '%')
/** `rate` says what is divided by what: "到达率（已巡视/全部）". */
const inLegend = ({ name, rate }: Series) => (rate ? `${name}（${rate}）` : name)
/** An axis of percentages ends at 100, or above it where a figure does. Where there are no figures `max` is NaN. */
const percentAxis = { max: ({ max }: { max: number }) => Math.max(100, Math.ceil(max) || 0), splitNumber: 2 }

type Figures = ReturnType<typeof figuresOf>
/** One series of the chart, with its figures as numbers. */
type Dataset = Figures['series'][number]
/** The chart's figures as numbers. */
function figuresOf(chart: AxisChart) {
  const names = (Array.isArray(chart.names) ? chart.names : []).map(name => String(name ?? ''))
  const series = chart.series.map(dataset => ({ ...dataset, data: names.map((_, at) => figure(dataset.data?.[at])) }))
  return {
    names,
    series,
    bars: series.filter(dataset => (dataset.shape ? dataset.shape === 'bar' : !dataset.rate)),
    rates: series.filter(dataset => dataset.rate),
  }
}
/** A figure with its decimals; "-" where there is none. */
const exact = ({ data, decimals }: Dataset, at: number) => (decimals ? data[at]?.toFixed(decimals) : data[at]) ?? '-'

const valueAxis = ({ unit = '', axes = {} }: AxisChart) => ({
  type: 'value',
  name: axes.values,
  nameGap: 8,
  splitNumber: 3,
  minInterval: 1,
  ...(unit === '%' && percentAxis),
  axisLabel: { formatter: `{value}${unit}`, hideOverlap: true },
})

/**
 * Writes the figure at a bar or a point. The series in `together` share one text, "3 / 5". It stands at the last series
 * that has a figure for the name, because the library writes nothing at a gap.
 */
function figureLabel(dataset: Dataset, { unit = '' }: AxisChart, together: Dataset[] = []) {
  const group = together.includes(dataset) ? together : [dataset]
  const textOf = (value?: number) => (value === undefined ? '-' : `${value}${unit}`)
  return {
    fontSize: 14,
    color: '#14202b',
    textBorderColor: '#fff',
    textBorderWidth: 3,
    show: true,
    formatter({ dataIndex }: { dataIndex: number }) {
      const figures = group.map(({ data }) => data[dataIndex])
      const last = figures.findLastIndex(value => value !== undefined)
      return dataset === group[last] ? figures.map(textOf).join(' / ') : ''
    },
  }
}

interface Layout {
  xAxis: object
  yAxis: object
  /** The height of the part in which the figures are drawn, with its axes. */
  height: number
  /** Room for the figures at the right. */
  right: number
  pointer: 'line' | 'shadow'
  /** What differs from series to series: its data, its axis, and where its figures stand. */
  seriesOptions: (dataset: Dataset) => object
}
function drawn(chart: AxisChart, figures: Figures, layout: Layout): Drawing {
  const { stacked, unit = '', axes = {}, tip, tools } = chart
  const { names, series, bars, rates } = figures
  const listed = series.filter(dataset => !dataset.unlisted)
  const top = headingHeight(chart)
  const plotTop = top + legendHeight(listed.map(inLegend)) + (rates.some(dataset => dataset.average) ? 40 : 22)
  /** What a tap on a name says, where the chart has words of its own for it. */
  const tapText =
    tip &&
    (([{ dataIndex }]: { dataIndex: number }[]) =>
      tip(
        names[dataIndex],
        series.map(dataset => [dataset.name, exact(dataset, dataIndex)]),
      ))
  return {
    source: tools && { ...chart, names },
    empty: !names.length,
    height: plotTop + layout.height,
    option: {
      title: heading(chart),
      legend: {
        data: listed.map(dataset => dataset.name),
        formatter: (name: string) => listed.filter(dataset => dataset.name === name).map(inLegend)[0],
        top,
        left: 0,
        textStyle: { fontSize: 14 },
      },
      tooltip: { ...tooltip, trigger: 'axis', axisPointer: { type: layout.pointer }, formatter: tapText },
      grid: {
        // the title of the rates' axis stands above the column of names, and needs more room than short names do
        left: axes.rates ? 20 : 4,
        right: layout.right,
        top: plotTop,
        bottom: 4,
        containLabel: true,
      },
      xAxis: layout.xAxis,
      yAxis: layout.yAxis,
      series: series.map(dataset => ({
        name: dataset.name,
        type: bars.includes(dataset) ? 'bar' : 'line',
        color: dataset.color,
        stack: stacked && bars.includes(dataset) ? 'all' : undefined,
        barMaxWidth: 20,
        barGap: '10%',
        // a line of rates is thin and runs behind the bars, so that their figures can be read
        z: dataset.rate ? 1 : 2,
        lineStyle: dataset.rate && bars.length ? { width: 1.5, opacity: 0.5 } : undefined,
        areaStyle: dataset.shape === 'area' ? { opacity: 0.4 } : undefined,
        ...layout.seriesOptions(dataset),
        markLine: dataset.average && {
          symbol: 'none',
          label: {
            position: 'start',
            distance: rates.length ? 24 : 5,
            formatter: `{b} {c}${dataset.rate ? signOf(dataset) : unit}`,
          },
          data: [{ type: 'average', name: dataset.average }],
        },
      })),
    },
  }
}

// ---- days or months, from left to right ------------------------------------------------------------------------

function alongTime(given: AxisChart): Drawing {
  const chart = hasBarsOnly(given)
    ? { ...given, series: given.series.map(one => ({ ...one, shape: 'bar' as const })) }
    : given
  const figures = figuresOf(chart)
  const { names } = figures
  // up to four names fit side by side. The months of a year are all named, at a slant: 13 of them where the year begins
  // in mid-month. Of more points the library names as many as fit
  const isSlanted = names.length > 4 && names.length <= 13
  return drawn(chart, figures, {
    xAxis: {
      type: 'category',
      data: names,
      // a tap on a name counts as one on its bar or point
      triggerEvent: true,
      axisTick: { show: false },
      axisLabel: { fontSize: 13, ...(isSlanted && { interval: 0, rotate: 45 }) },
    },
    yAxis: valueAxis(chart),
    height: 220,
    right: 24,
    pointer: 'line',
    seriesOptions: dataset => ({
      data: dataset.data.map(value => value ?? null),
      label: { ...figureLabel(dataset, chart), position: 'top' },
      labelLayout: { hideOverlap: true },
    }),
  })
}

// ---- teams, lines or people, one below the other ----------------------------------------------------------------

const namesOnPage = 50
/** A name in lines of seven characters. All rows are as high as the longest: an endless name is cut. */
const wrapped = (name: string) => name.match(/.{1,7}/gu)?.slice(0, 6) ?? ['']

/** The chart grows with the names, and every figure can be read without a tap. */
function belowEachOther(chart: AxisChart, page: number): Drawing {
  const { stacked, unit = '', axes = {} } = chart
  const figures = figuresOf(chart)
  const { names, series, bars, rates } = figures
  // all rates share one axis, which is that of the first
  const [rate] = rates
  const pageCount = Math.ceil(names.length / namesOnPage)
  const first = page * namesOnPage
  const shown = names.slice(first, first + namesOnPage)

  /**
   * The series whose figures are written as one text: the parts of a stack; and, in a chart without bars, the lines,
   * which cross and leave no room at their points.
   */
  const together = datasetsTogether()
  function datasetsTogether() {
    if (stacked) return bars
    return bars.length ? [] : series.filter(dataset => !dataset.rate)
  }
  /** A name with its rates below it. */
  const nameLines = (at: number) => [
    ...wrapped(names[at]),
    ...rates.flatMap(dataset => (dataset.data[at] === undefined ? [] : `${exact(dataset, at)}${signOf(dataset)}`)),
  ]
  function seriesOptions(dataset: Dataset) {
    // the library would make a bar for each name of the other pages too: their figures are only needed for an average
    const isNeeded = (at: number) => dataset.average || (at >= first && at < first + shown.length)
    return {
      data: dataset.data.map((value, at) => (isNeeded(at) ? (value ?? null) : null)),
      xAxisIndex: dataset.rate ? 1 : 0,
      label: dataset.rate ? { show: false } : { ...figureLabel(dataset, chart, together), position: 'right' },
      // where a line would run through the figures, they stand in a column at the right edge
      labelLayout: rate || !bars.length ? { x: '100%', dx: -6, align: 'right', verticalAlign: 'middle' } : undefined,
    }
  }
  const rateAxis = rate && {
    type: 'value',
    name: axes.rates,
    nameLocation: 'start',
    nameTextStyle: { verticalAlign: 'bottom', padding: [0, 8] },
    nameGap: 8,
    ...(rate.asCame ? { splitNumber: 2 } : percentAxis),
    splitLine: { show: false },
    axisLabel: { formatter: `{value}${signOf(rate)}`, hideOverlap: true },
  }
  const mostTextLines = Math.max(1, ...shown.map((_, at) => nameLines(first + at).length))
  // room for a finger, for the name with its rates, and for the bars
  const rowHeight = Math.max(44, 17 * mostTextLines + 10, (stacked ? 1 : bars.length) * 20 + 16)
  const drawing = drawn(chart, figures, {
    xAxis: rateAxis ? [valueAxis(chart), rateAxis] : valueAxis(chart),
    yAxis: {
      type: 'category',
      data: names,
      inverse: true,
      ...(pageCount > 1 && { min: first, max: first + shown.length - 1 }),
      name: axes.names,
      nameLocation: 'start',
      nameGap: 6,
      nameTextStyle: { align: 'right', padding: [0, 16] },
      // a tap on a name counts as one on its bar or point
      triggerEvent: true,
      axisTick: { show: false },
      axisLabel: {
        interval: 0,
        fontSize: 14,
        lineHeight: 17,
        // the library counts from the first name that is shown
        formatter: (_: string, at: number) => nameLines(first + at).join('\n'),
      },
    },
    height: shown.length * rowHeight + (rate ? 56 : 32),
    right: together.length > 1 ? 36 * together.length + 16 * unit.length : 52,
    pointer: 'shadow',
    seriesOptions,
  })
  if (pageCount > 1) drawing.pages = { count: pageCount, draw: other => belowEachOther(chart, other) }
  return drawing
}
