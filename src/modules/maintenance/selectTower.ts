import type { DictItem } from '@/core/dicts'
import { loading } from '@/core/feedback'
import { linesInService } from '@/domain/pick/lineTower'
import { pickMany, pickOne } from '@/kit/pick/pickRows'

interface TowerChoice {
  checkType: 'checkbox' | 'radio'
  /** The towers chosen so far, joined by commas. */
  ids?: string
  /** The line, and its name. */
  parentIds: string
  parentNames?: string
}

/** Lets the user choose one or several towers of a line. Ids and numbers are joined by commas, in the same order. */
export async function selectTower({ checkType, ids = '', parentIds, parentNames }: TowerChoice) {
  const rows = await loading(() => linesInService.towers(parentIds))
  const options = {
    title: parentNames || '选择杆塔',
    rows,
    label: (tower: DictItem) => tower.label,
    chosen: ids.split(',').flatMap(id => rows.find(tower => tower.value === id) ?? []),
  }
  if (checkType === 'radio') {
    const tower = await pickOne(options)
    return tower && { ids: tower.value, names: tower.label }
  }
  const towers = await pickMany(options)
  if (!towers) return undefined
  return { ids: towers.map(({ value }) => value).join(','), names: towers.map(({ label }) => label).join(',') }
}
