/** One part of a stacked bar of the patrol statistics, and the list of an answer that holds its counts. */
export interface Counted {
  name: string
  member: `${string}Data`
  color?: string
}
const [slight, middling, bad] = ['#0b4f8a', '#e08a00', '#c22020']

export const patrolSeries = (drone = '无人机'): Counted[] => [
  { name: '杆塔本体', member: 'bentiData' },
  { name: '廊道巡视', member: 'langdaoData' },
  { name: drone, member: 'wrjData' },
]
export const defectSeries: Counted[] = [
  { name: '一般', member: 'yibanData', color: slight },
  { name: '严重', member: 'yanzhongData', color: middling },
  { name: '危急', member: 'weijiData', color: bad },
]
export const hazardSeries: Counted[] = [
  { name: '一级', member: 'yijiData', color: bad },
  { name: '二级', member: 'erjiData', color: middling },
  { name: '三级', member: 'sanjiData', color: slight },
]
/** The colour of a slice that the server has named after a grade. */
export const gradeColor = (named: unknown) =>
  [...defectSeries, ...hazardSeries].find(({ name }) => String(named).includes(name))?.color
