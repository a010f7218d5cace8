export interface LineTower {
  id: string
  towerNo: string
}
/** A tower at which the fault lies. Neighbours share a section; sections are counted from 1. */
export interface SectionTower extends LineTower {
  section: number
}

/** The chosen ones among the listed towers. Neighbours are those that follow each other in the list as it was shown. */
export function sections(listed: readonly LineTower[], chosen: readonly LineTower[]): SectionTower[] {
  const ids = new Set(chosen.map(tower => tower.id))
  let section = 0
  return listed.flatMap(({ id, towerNo }, at) => {
    if (!ids.has(id)) return []
    if (!ids.has(listed[at - 1]?.id)) section++
    return [{ id, towerNo, section }]
  })
}

/** As people read it: "1-5,8". */
export const sectionText = (towers: readonly SectionTower[]) =>
  [...new Set(towers.map(tower => tower.section))]
    .map(section => towers.filter(tower => tower.section === section).map(tower => tower.towerNo))
    .map(numbers => (numbers.length > 1 ? `${numbers[0]}-${numbers.at(-1)}` : numbers[0]))
    .join(',')

/** As the server takes it: each tower's id with its section, "a_1,b_1,c_2". */
export const towerString = (towers: readonly SectionTower[]) =>
  towers.map(({ id, section }) => `${id}_${section}`).join(',')
