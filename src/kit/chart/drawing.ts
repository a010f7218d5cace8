import type { EChartsCoreOption } from 'echarts/core'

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

export interface Heading {
  title?: string
  subtitle?: string
}
export const headingHeight = ({ title, subtitle }: Heading) => (title ? 28 : 0) + (subtitle ? 24 : 0)
export const heading = ({ title, subtitle }: Heading) => ({
  text: title,
  subtext: subtitle,
  left: 0,
  top: 0,
  itemGap: 6,
  textStyle: { fontSize: 17 },
  subtextStyle: { fontSize: 14, color: '#51606e' },
})
// names from the server stay text
export const tooltip = { confine: true, renderMode: 'richText' }
/** The legend's lines on a narrow phone. */
export const legendHeight = (names: string[]) =>
  26 * Math.ceil(names.reduce((width, name) => width + 44 + 14 * name.length, 0) / 300)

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
