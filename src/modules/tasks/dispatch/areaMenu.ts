import type { DictItem } from '@/core/dicts'
import { loading } from '@/core/feedback'
import { asList } from '@/core/locals'
import { pickOrAll } from '@/kit/filter/menus'
import { linesBy } from './requests'

export async function pickLevel(lists: () => Promise<{ dianYaList?: DictItem[] }>) {
  return pickOrAll('电压等级', asList((await loading(lists)).dianYaList), level => level.label)
}
/** The second step of the menu: a line of that level, or of any. */
export async function pickLineOf(level: DictItem | null) {
  const { lineList } = await loading(() => linesBy({ voltageLevel: level?.value ?? '' }))
  return pickOrAll('线路', asList(lineList), line => line.lineName, '全部线路')
}
