import type { EChartsCoreOption } from 'echarts/core'
import { type Counted, defectSeries, hazardSeries, patrolSeries } from '@/domain/statistics/series'

/** The names of the days or months (`monthData`), and for each series its counts on them. */
export type Figures = Partial<Record<string, (string | number)[]>>
export type Role = 'yjbzz' | 'yjbzcy'
export interface Bars {
  title: string
  unit: string
  series: Counted[]
}
export const charts: Record<Role, Bars[]> = {
  yjbzcy: [{ title: '我的巡视', unit: '基', series: patrolSeries() }],
  yjbzz: [
    { title: '部门巡视', unit: '基', series: patrolSeries() },
    { title: '缺陷', unit: '处', series: defectSeries },
    { title: '隐患', unit: '处', series: hazardSeries },
  ],
}

export interface Today {
  totalData?: { name: string; value: number }[]
  deptPatrolTJApp?: {
    hbAdd?: string
    allNums?: number | string
    qxNums?: number | string
    yhNums?: number | string
    yhqxAllNums?: number | string
  }
}

/** The widths, in percent, of the bar that shows a share, and of its label, which also needs room over a short bar. */
export function share(count: unknown, all: unknown) {
  const barWidth = Number(all) ? Math.round((Number(count) / Number(all)) * 100) : 0
  return { barWidth, labelWidth: barWidth < 10 ? 36 : barWidth }
}

interface TooltipPart {
  name: string
  marker: string
  value: unknown
}
/** A bar for each day or month, in which the series are stacked. The tooltip shows each of them and their sum. */
export function stackedBars(data: Figures, { unit, series }: Bars, datePrefix: string): EChartsCoreOption {
  return {
    grid: { left: 8, right: 8, top: 36, bottom: 4, containLabel: true },
    legend: { top: 0, textStyle: { fontSize: 14 } },
    xAxis: { type: 'category', data: data.monthData ?? [] },
    yAxis: { type: 'value', minInterval: 1 },
    tooltip: {
      trigger: 'axis',
      confine: true,
      // names from the server stay text
      renderMode: 'richText',
      formatter: (parts: TooltipPart[]) =>
        [
          datePrefix + parts[0].name,
          ...parts.map(part => `${part.marker}${part.value as number}${unit}`),
          `合计：${parts.reduce((sum, part) => sum + (Number(part.value) || 0), 0)}${unit}`,
        ].join('\n'),
    },
    series: series.map(({ name, member, color }) => ({
      type: 'bar',
      stack: 'all',
      name,
      color,
      data: data[member] ?? [],
    })),
  }
}
/** How much of the day's plan is done. */
export function completionRing({ totalData = [], deptPatrolTJApp }: Today): EChartsCoreOption {
  return {
    title: {
      text: deptPatrolTJApp?.hbAdd ?? '',
      subtext: '日计划\n完成率',
      left: 'center',
      top: '28%',
      textStyle: { fontSize: 22 },
      subtextStyle: { fontSize: 14, color: '#51606e' },
    },
    tooltip: {
      confine: true,
      renderMode: 'richText',
      formatter: (part: TooltipPart) => `${part.name}\n${part.value as number}基`,
    },
    series: {
      type: 'pie',
      name: '计划完成率',
      radius: ['70%', '90%'],
      label: { show: false },
      emphasis: { disabled: true },
      color: ['#ECEFF4', '#0EB295'],
      data: totalData,
    },
  }
}
