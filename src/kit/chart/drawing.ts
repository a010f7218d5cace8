import type { EChartsCoreOption } from 'echarts/core'

/** What `Chart.vue` shows. */
export interface Drawing {
  option: EChartsCoreOption
  height: number
  /** There is nothing to draw: the user is told so instead. */
  empty?: boolean
  /** For a chart with tools: what it was made from, so that they can draw it anew. */
  source?: AxisChart
  /** A chart of many names is drawn a part at a time: a phone has no canvas of that height. */
  pages?: { count: number; draw: (page: number) => Drawing }
}
/** The figures to read and to change, a switch between lines and bars, a reset, and saving as a picture. */
export type Tool = 'data' | 'shape' | 'restore' | 'save'

/** The number in a server's figure, which may be a text that begins with it: "85.5%". */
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
// as rich text, since a name from the server must not be taken for HTML
export const tooltip = { confine: true, renderMode: 'richText' }
/** The height of the lines that the legend takes on a narrow phone. */
export const legendHeight = (names: string[]) =>
  26 * Math.ceil(names.reduce((width, name) => width + 44 + 14 * name.length, 0) / 300)

export interface Series {
  name: string
  /** One figure for each name. */
  data: readonly unknown[] | undefined
  color?: string
  /** An area is a line over a filled ground. Without a shape a rate is a line, and anything else is bars. */
  shape?: 'bar' | 'line' | 'area'
  /**
   * For percentages beside counts: what is divided by what, "到位/总数". They have an axis of their own, and are written
   * under the names.
   */
  rate?: string
  /** Rates of which nobody knows whether 0.87 or 87 is sent for 87 %: they are written as they came, without a sign. */
  asCame?: boolean
  /** The name of the line that marks its average: "平均值". Without a name there is no such line. */
  average?: string
  /** With how many decimals its figures are written. */
  decimals?: number
  /** The legend does not name it. */
  unlisted?: boolean
}
export interface AxisChart extends Heading {
  names: readonly string[] | undefined
  series: Series[]
  /** The bars of one name lie end to end. */
  stacked?: boolean
  /**
   * The names are days or months, and run along the bottom; such a chart is not `stacked`, and has no `rate`. Other
   * names stand one below the other, whatever their length.
   */
  time?: boolean
  unit?: string
  /** What the axes of the names, of the figures and of the rates are called. */
  axes?: { names?: string; values?: string; rates?: string }
  /** Returns what a tap on a name says, in place of the usual list of its figures. */
  tip?: (name: string, figures: [series: string, value: number | string][]) => string
  /** The tools below the chart: all of them, or those named. */
  tools?: true | readonly Tool[]
}
/** A single day or month has only bars: lines would be mere points, and equal figures would hide one another. */
export const hasBarsOnly = ({ time, names }: AxisChart) => !!time && names?.length === 1
