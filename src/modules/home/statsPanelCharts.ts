import type { EChartsCoreOption } from 'echarts/core'

/**
 * Counts by day or month, one list for each kind. The department's answer has defects and hazards beside the patrols,
 * by the names that its detail screens use too.
 */
export type Figures = Partial<Record<string, (string | number)[]>>
const patrols = { 杆塔本体: 'bentiData', 廊道巡视: 'langdaoData', 无人机: 'wrjData' }
export type Role = 'yjbzz' | 'yjbzcy'
export interface Bars {
  title: string
  unit: string
  /** The field of each part of a bar. */
  series: Record<string, string>
  color?: string[]
}
const [bad, middling, slight] = ['#c22020', '#e08a00', '#0b4f8a']
export const charts: Record<Role, Bars[]> = {
  yjbzcy: [{ title: '我的巡视', unit: '基', series: patrols }],
  yjbzz: [
    { title: '部门巡视', unit: '基', series: patrols },
    {
      title: '缺陷',
      unit: '处',
      series: { 一般缺陷: 'yibanData', 严重缺陷: 'yanzhongData', 危急缺陷: 'weijiData' },
      color: [slight, middling, bad],
    },
    {
      title: '隐患',
      unit: '处',
      series: { 一级隐患: 'yijiData', 二级隐患: 'erjiData', 三级隐患: 'sanjiData' },
      color: [bad, middling, slight],
    },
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

/** The 24 cells of the progress strip: done, still to do, or without any work. */
export function stripCells(allNums: unknown) {
  const n = Math.ceil(Number(allNums) || 0)
  return Array.from({ length: 24 }, (_, at) => (at + 1 < n ? 'done' : n > 0 ? 'open' : 'none'))
}
/** The share of a count in percent, as the width of its bar, and the width that its label needs at least. */
export function share(count: unknown, all: unknown) {
  const width = Number(all) ? Math.round((Number(count) / Number(all)) * 100) : 0
  return { width, label: width < 10 ? 36 : width }
}

interface Shown {
  name: string
  marker: string
  value: unknown
}
/** One bar for each category, its parts stacked; the tooltip names each part and their sum. */
export function stackedBars(data: Figures, { unit, series, color }: Bars, period: string): EChartsCoreOption {
  return {
    color,
    grid: { left: 8, right: 8, top: 36, bottom: 4, containLabel: true },
    legend: { top: 0, textStyle: { fontSize: 14 } },
    xAxis: { type: 'category', data: data.monthData ?? [] },
    yAxis: { type: 'value', minInterval: 1 },
    tooltip: {
      trigger: 'axis',
      confine: true,
      // names from the server stay text
      renderMode: 'richText',
      formatter: (parts: Shown[]) =>
        [
          period + parts[0].name,
          ...parts.map(part => `${part.marker}${part.value as number}${unit}`),
          `合计：${parts.reduce((sum, part) => sum + (Number(part.value) || 0), 0)}${unit}`,
        ].join('\n'),
    },
    series: Object.entries(series).map(([name, field]) => ({
      type: 'bar',
      stack: 'all',
      name,
      data: data[field] ?? [],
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
      formatter: (part: Shown) => `${part.name}\n${part.value as number}基`,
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
