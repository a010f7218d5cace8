import {
  type AxisChart,
  type Drawing,
  figure,
  heading,
  headingHeight,
  legendHeight,
  type Series,
  tooltip,
} from './drawing'

/** Bars or lines over names. It grows with their number, and every figure can be read without a tap. */
export const axisChart = (chart: AxisChart, page = 0): Drawing =>
  chart.time ? alongTime(chart) : belowEachOther(chart, page)

// ---- what both have in common ----------------------------------------------------------------------------------

const signOf = ({ asCame }: Pick<Series, 'asCame'>) => (asCame ? '' : '%')
const inLegend = ({ name, rate }: Series) => (rate ? `${name}（${rate}）` : name)
const percent = { max: ({ max }: { max: number }) => Math.max(100, Math.ceil(max) || 0), splitNumber: 2 }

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
const written = (value: number | undefined, unit: string) => (value === undefined ? '' : `${value}${unit}`)
const exact = ({ data, decimals }: Dataset, at: number) => (decimals ? data[at]?.toFixed(decimals) : data[at]) ?? '-'

/** The axis of the figures, and beside it that of the rates; `placed` says where the name of the rates stands. */
function valueAxes({ unit = '', axes = {} }: AxisChart, { rates }: Figures, placed: 'start' | 'end') {
  const figures = {
    type: 'value',
    name: axes.values,
    nameGap: 8,
    splitNumber: 3,
    minInterval: 1,
    ...(unit === '%' && percent),
    axisLabel: { formatter: `{value}${unit}`, hideOverlap: true },
  }
  const shares = rates.slice(0, 1).map(dataset => ({
    type: 'value',
    name: axes.rates,
    nameLocation: placed,
    nameTextStyle: { verticalAlign: 'bottom', padding: [0, 8] },
    nameGap: 8,
    ...(dataset.asCame ? { splitNumber: 2 } : percent),
    splitLine: { show: false },
    axisLabel: { formatter: `{value}${signOf(dataset)}`, hideOverlap: true },
  }))
  return [figures, ...shares]
}

interface Layout {
  xAxis: object
  yAxis: object
  /** How high the names and their figures are, with all that stands around them. */
  height: number
  /** Room for the figures at the right. */
  right: number
  pointer: 'line' | 'shadow'
  /** What a series has of its own: its data, its axis, and where its figures stand. */
  own: (dataset: Dataset) => object
}
function drawn(chart: AxisChart, figures: Figures, layout: Layout): Drawing {
  const { stacked, unit = '', axes = {}, tip, tools } = chart
  const { names, series, bars, rates } = figures
  const listed = series.filter(dataset => !dataset.unlisted)
  const top = headingHeight(chart)
  const plotTop = top + legendHeight(listed.map(inLegend)) + (rates.some(dataset => dataset.average) ? 40 : 22)
  const told = ([{ dataIndex }]: { dataIndex: number }[]) =>
    tip!(
      names[dataIndex],
      series.map(dataset => [dataset.name, exact(dataset, dataIndex)]),
    )
  return {
    source: tools && { ...chart, names },
    empty: !names.length,
    height: plotTop + layout.height,
    option: {
      animation: false,
      title: heading(chart),
      legend: {
        data: listed.map(dataset => dataset.name),
        formatter: (name: string) => listed.filter(dataset => dataset.name === name).map(inLegend)[0],
        top,
        left: 0,
        textStyle: { fontSize: 14 },
      },
      tooltip: { ...tooltip, trigger: 'axis', axisPointer: { type: layout.pointer }, formatter: tip && told },
      grid: {
        // short names leave no room for the name of the rates above them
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
        // a line of rates runs behind the bars and their figures, and leaves them the word
        z: dataset.rate ? 1 : 2,
        lineStyle: dataset.rate && bars.length ? { width: 1.5, opacity: 0.5 } : undefined,
        areaStyle: dataset.shape === 'area' ? { opacity: 0.4 } : undefined,
        ...layout.own(dataset),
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
const label = { fontSize: 14, color: '#14202b', textBorderColor: '#fff', textBorderWidth: 3 }
/** The end of a stack carries its figures, and so must be there. */
const orEmpty = (value: number | undefined, isStacked: boolean) => value ?? (isStacked ? 0 : null)

// ---- days or months, from left to right ------------------------------------------------------------------------

function alongTime(chart: AxisChart): Drawing {
  const { stacked, unit = '' } = chart
  const figures = figuresOf(chart)
  const { names, bars } = figures
  /** The figures of a stack stand together at its end. */
  const together = stacked ? bars : []
  function own(dataset: Dataset) {
    const group = together.includes(dataset) ? together : [dataset]
    const text = (at: number) => group.map(({ data }) => written(data[at], unit)).join(' / ')
    return {
      data: dataset.data.map(value => orEmpty(value, !!stacked && bars.includes(dataset))),
      yAxisIndex: dataset.rate ? 1 : 0,
      label: {
        ...label,
        show: dataset === group.at(-1),
        position: 'top',
        formatter: ({ dataIndex }: { dataIndex: number }) => text(dataIndex),
      },
      labelLayout: { hideOverlap: true },
    }
  }
  // the months of a year are all named; of more points the library names as many as fit
  const allNamed = names.length > 4 && names.length <= 13 && { interval: 0, rotate: 45 }
  return drawn(chart, figures, {
    xAxis: {
      type: 'category',
      data: names,
      inverse: false,
      triggerEvent: true,
      axisTick: { show: false },
      axisLabel: { fontSize: 13, ...allNamed },
    },
    yAxis: valueAxes(chart, figures, 'end'),
    height: 220,
    right: 24,
    pointer: 'line',
    own,
  })
}

// ---- teams, lines or people, one below the other ----------------------------------------------------------------

/** So many characters of a name stand in one line. */
const nameWidth = 7
const namesOnPage = 50
const wrapped = (name: string) => name.match(new RegExp(`.{1,${nameWidth}}`, 'gu')) ?? ['']

function belowEachOther(chart: AxisChart, page: number): Drawing {
  const { stacked, unit = '', axes = {} } = chart
  const figures = figuresOf(chart)
  const { names, series, bars, rates } = figures
  const pageCount = Math.ceil(names.length / namesOnPage)
  const first = page * namesOnPage
  const shown = names.slice(first, first + namesOnPage)

  /** The figures of a stack stand together at its end, as do those of lines that cross: none has room for its own. */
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
  function figuresBeside(dataset: Dataset) {
    if (dataset.rate) return { show: false }
    const group = together.includes(dataset) ? together : [dataset]
    const text = (at: number) => group.map(({ data }) => written(data[at], unit)).join(' / ')
    return {
      show: dataset === group.at(-1),
      position: 'right',
      formatter: ({ dataIndex }: { dataIndex: number }) => text(dataIndex),
    }
  }
  function own(dataset: Dataset) {
    // the other pages' bars would be made though never seen: only an average needs their figures
    const isNeeded = (at: number) => dataset.average || (at >= first && at < first + shown.length)
    const isStacked = !!stacked && bars.includes(dataset)
    return {
      data: dataset.data.map((value, at) => (isNeeded(at) ? orEmpty(value, isStacked) : null)),
      xAxisIndex: dataset.rate ? 1 : 0,
      label: { ...label, ...figuresBeside(dataset) },
      // a line would run through figures that stand at their bars or points
      labelLayout:
        rates.length || !bars.length
          ? { x: '100%', dx: -6, align: 'right', verticalAlign: 'middle' }
          : { hideOverlap: undefined },
    }
  }
  const lines = shown.reduce((most, _, at) => Math.max(most, nameLines(first + at).length), 1)
  const rowHeight = Math.max(44, 17 * lines + 10, (stacked ? 1 : bars.length) * 20 + 16)
  const drawing = drawn(chart, figures, {
    xAxis: valueAxes(chart, figures, 'start'),
    yAxis: {
      type: 'category',
      data: names,
      inverse: true,
      ...(pageCount > 1 && { min: first, max: first + shown.length - 1 }),
      name: axes.names,
      nameLocation: 'start',
      nameGap: 6,
      nameTextStyle: { align: 'right', padding: [0, 16] },
      triggerEvent: true,
      axisTick: { show: false },
      axisLabel: {
        interval: 0,
        fontSize: 14,
        lineHeight: 17,
        formatter: (_: string, at: number) => nameLines(first + at).join('\n'),
      },
    },
    height: shown.length * rowHeight + (rates.length ? 56 : 32),
    right: together.length > 1 ? 36 * together.length + 16 * unit.length : 52,
    pointer: 'shadow',
    own,
  })
  if (pageCount > 1) drawing.pages = { count: pageCount, draw: other => belowEachOther(chart, other) }
  return drawing
}
