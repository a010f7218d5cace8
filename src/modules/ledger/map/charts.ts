import type { EChartsCoreOption } from 'echarts/core'

type Gradient = [from: string, to: string]
export const blue: Gradient = ['#436CF5', '#68A2F7']
const orange: Gradient = ['#ED802C', '#F3B13F']
const gradient = ([from, to]: Gradient) => ({
  type: 'linear',
  x: 0,
  y: 0,
  x2: 1,
  y2: 1,
  colorStops: [
    { offset: 0, color: from },
    { offset: 1, color: to },
  ],
})

interface Shape {
  /** Degrees at which it begins, and how many it spans. */
  start: number
  span: number
  width: number
  ground: string
  title: { text: string; size: number }
}
interface Bar {
  name?: string
  /** How far it reaches, of 100. */
  value: number
  colors: Gradient
}
/** Bars bent around a number, on a pale bar of full length; a later bar lies above an earlier one. */
function polarBars({ start, span, width, ground, title }: Shape, bars: Bar[]): EChartsCoreOption {
  const all = [{ value: 100, color: ground, name: undefined }, ...bars.map(paint)]
  // each bar gets a coordinate system of its own: in a common one they would share the width
  const each = <T>(make: (polarIndex: number) => T) => all.map((_bar, index) => make(index))
  return {
    title: {
      text: title.text,
      left: 'center',
      top: 'center',
      textStyle: { fontSize: title.size, fontWeight: 'bold' },
    },
    polar: each(() => ({ radius: ['62%', '98%'] })),
    angleAxis: each(polarIndex => ({ polarIndex, max: (100 * 360) / span, startAngle: start, show: false })),
    radiusAxis: each(polarIndex => ({ polarIndex, type: 'category', show: false })),
    series: all.map(({ value, color, name }, polarIndex) => ({
      type: 'bar',
      name,
      data: [value],
      coordinateSystem: 'polar',
      polarIndex,
      roundCap: true,
      barWidth: width,
      itemStyle: { color },
      silent: true,
      z: polarIndex + 1,
    })),
  }
}
const paint = ({ value, colors, name }: Bar) => ({ value, name, color: gradient(colors) })
/** Stands for a figure that has not come: a zero would say that there is none. */
export const noFigure = '—'
type Share = number | typeof noFigure
const inPercent = (value: Share) => (value === noFigure ? noFigure : `${value}%`)
const lengthOf = (value: Share) => Number(value) || 0
const fullRing = { start: 70, span: 360, width: 23, ground: '#F1F3F8' }
const arc = (colors: Gradient) => (value: Share) =>
  polarBars({ start: 225, span: 270, width: 10, ground: '#E3E4E6', title: { text: inPercent(value), size: 15 } }, [
    { value: lengthOf(value), colors },
  ])

/** `rate` is the text that stands beside the chart, too: "87%". */
export const getXslChart = (rate: string) =>
  polarBars({ ...fullRing, title: { text: rate, size: 17 } }, [{ value: parseFloat(rate) || 0, colors: blue }])
export const getYhChart = arc(['#F3B13F', '#ED802C'])
export const getQxChart = arc(['#F08F8C', '#ED2C2C'])
export const getJcRwWclChart = arc(['#4AC7FF', '#4D72FF'])
export const getJchglChart = getJcRwWclChart

/** The posts of a station: first the central ones, then the small ones, then the rest. */
export function getYzChart(total: number, small: number, central: number) {
  const share = (posts: number) => (posts * 100) / (Math.floor(total) || 1)
  return polarBars({ ...fullRing, title: { text: String(total), size: 17 } }, [
    { name: '小型驿站', value: share(small + central), colors: blue },
    { name: '中心驿站', value: share(central), colors: orange },
  ])
}
