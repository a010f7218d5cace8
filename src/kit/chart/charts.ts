import { type Drawing, figure, type Heading, heading, headingHeight, tooltip } from './drawing'

/**
 * Charts of figures as servers send them, numbers or texts:
 *
 *     const rates = { name: '到位率', data: ['85.5%', '100%'], rate: '到位/总数' }
 *     const drawing = axisChart({ names: ['一班', '二班'], series: [rates] })
 *     <Chart v-bind="drawing" />
 *
 * `pieChart` draws shares, and `rings.ts` the small charts around one figure.
 */

export { axisChart } from './axisChart'
export { type AxisChart, type Drawing, figure, hasBarsOnly, type Series, type Tool } from './drawing'

export interface Slice {
  name: string
  value: unknown
  color?: string
  /** The slice stands out of its ring. */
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
  /** Shares are written with two decimals, also where the total is 0. */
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
  function legend(name: string) {
    const named = shares.filter(share => share.name === name)
    const value = sum(named)
    const total = named[0]?.total
    const percent = total > 0 && value > 0 ? (100 * value) / total : 0
    const text = `${name}  ${value}${unit}`
    if (chart.exact) return `${text}（${percent.toFixed(2)}%）`
    return total ? `${text}（${Number(percent.toFixed(1))}%）` : text
  }
  const top = headingHeight(chart) + 8
  const radius = 84
  const hole = middle === undefined ? 0 : 0.68
  /** Where each ring begins and ends, as a share of the radius. */
  const radii = around
    ? [
        [0, 0.6],
        [0.74, 1],
      ]
    : [[hole, 1]]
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
      series: wholes.flatMap(({ name, slices, total }, at) => {
        // where the total is 0 the slices only stand in the legend: a second series, without any, draws the empty ring
        const drawn = total ? [slices] : [slices, []]
        return drawn.map(data => ({
          type: 'pie',
          name,
          center: ['50%', top + radius],
          radius: radii[at].map(share => share * radius),
          label: { show: false },
          selectedMode: around && 'single',
          selectedOffset: 6,
          stillShowZeroSum: false,
          data,
        }))
      }),
    },
  }
}
