import type { EChartsCoreOption } from 'echarts/core'
import { figure, type Slice } from './charts'

// Small charts around one figure, which fill the height that they are given. Their page writes names and counts beside
// them.

/** A dial that only frames its figure. */
export const dialChart = (value: number | string): EChartsCoreOption => ({
  title: { text: String(value), left: 'center', top: 'center', textStyle: { fontSize: 15, fontWeight: 'bold' } },
  polar: { radius: '94%' },
  angleAxis: {
    type: 'value',
    min: 0,
    max: 10,
    interval: 1,
    startAngle: 0,
    axisLine: { show: false },
    axisLabel: { show: false },
    splitLine: { show: false },
    axisTick: { length: 3, lineStyle: { width: 2, color: '#c4ccd4' } },
    minorTick: { show: true, splitNumber: 5, length: 2 },
  },
  radiusAxis: { type: 'category', show: false },
  series: [],
})

/** Shares of a whole around a text. With `tip` a tap on one tells its name, its count and its share. */
export function ringChart(slices: readonly Slice[], middle: string, { tip = false } = {}): EChartsCoreOption {
  const data = slices.map(({ name, value, color }) => ({ name, value: figure(value) ?? 0, itemStyle: { color } }))
  return {
    title: { text: middle, left: 'center', top: 'center', textStyle: { fontSize: 19 } },
    tooltip: { show: tip, confine: true, renderMode: 'richText', formatter: '{b}\n{c} ({d}%)' },
    series: [
      {
        type: 'pie',
        radius: ['70%', '94%'],
        label: { show: false },
        silent: !tip,
        emphasis: { scale: false },
        // a total of 0 is an empty ring, not equal shares
        data: data.some(slice => slice.value) ? data : [],
      },
    ],
  }
}
