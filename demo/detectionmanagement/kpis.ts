/*
 * Defines what can be inspected, as fixed trees of items whose groups nest to any depth, and finds
 * one inspection by id or flattens a tree to the items that take a value. An item's `dictType`
 * names one of the dictionaries registered here.
 */
import type { Kpi, KpiItem } from '@/modules/detectionmanagement/kpi/requests'
import { dict, extendWorld } from '../world'

extendWorld(({ dictionaries }) => {
  dictionaries.KPI_STATIS = dict('1:合格', '0:不合格')
  dictionaries.KPI_WEATHER = dict('1:晴', '2:阴', '3:雨雪')
  dictionaries.KPI_STATE = dict('1:完好', '2:轻微损坏', '3:严重损坏')
})

interface Item extends KpiItem {
  itemCode: string
  remarks?: string
  formulaCal?: string
  yXjKpiItems?: Item[]
}
/**
 * The id follows from the code, A01 giving i-A01, and saved values are keyed by it: a changed code
 * cuts them off.
 */
const item = (itemCode: string, itemName: string, more: Partial<Item> = {}): Item => ({
  id: `i-${itemCode}`,
  itemCode,
  itemName,
  ...more,
})
const group = (code: string, name: string, ...yXjKpiItems: Item[]) => item(code, name, { yXjKpiItems })

/** What can be inspected, each with its tree of items. */
export const kpis: (Kpi & { code: string; items: Item[] })[] = [
  {
    id: 'k-cw',
    code: 'JDCW',
    name: '接点测温',
    kpiType: '1',
    items: [
      item('A01', '天气', { dictType: 'KPI_WEATHER' }),
      item('A02', '环境温度', { remarks: '在背阴处测量，单位℃' }),
      group(
        'B',
        '接点温度',
        group('B1', '耐张线夹', item('B11', 'A相'), item('B12', 'B相'), item('B13', 'C相')),
        item('B2', '最大温升', { formulaCal: '最高温度-环境温度', remarks: '超过10K时应上报缺陷' }),
      ),
    ],
  },
  {
    id: 'k-bs',
    code: 'BSJC',
    name: '标识牌检查',
    kpiType: '2',
    items: [
      group(
        'C',
        '标识牌',
        item('C1', '杆号牌', { dictType: 'KPI_STATE' }),
        item('C2', '警示牌', { dictType: 'KPI_STATE' }),
      ),
      item('D01', '补装数量'),
    ],
  },
]
export const kpiById = (id: string) => kpis.find(kpi => kpi.id === id)
/**
 * Depth first, without the groups: k-cw gives A01, A02, B11, B12, B13, B2. Undefined items give an
 * empty list, so callers can pass on an inspection that wasn't found.
 */
export const leaves = (items: Item[] = []): Item[] =>
  items.flatMap(one => (one.yXjKpiItems ? leaves(one.yXjKpiItems) : one))
