export interface LineTower {
  id: string
  towerNo: string
}
/** A tower with the number of its section, from 1. Neighbouring towers share a section. */
export interface SectionTower extends LineTower {
  section: number
}

/** The chosen towers with their sections. A section is a run of towers that stood one after the other in the list. */
export function sections(listed: readonly LineTower[], chosen: readonly LineTower[]): SectionTower[] {
  const ids = new Set(chosen.map(tower => tower.id))
  let section = 0
  return listed.flatMap(({ id, towerNo }, at) => {
    if (!ids.has(id)) return []
    if (!ids.has(listed[at - 1]?.id)) section++
    return [{ id, towerNo, section }]
  })
}

/** The sections as people read them: "1-5,8". */
export const sectionText = (towers: readonly SectionTower[]) =>
  [...new Set(towers.map(tower => tower.section))]
    .map(section => towers.filter(tower => tower.section === section).map(tower => tower.towerNo))
    .map(numbers => (numbers.length > 1 ? `${numbers[0]}-${numbers.at(-1)}` : numbers[0]))
    .join(',')

/** The towers as the server takes them, each by its id and section: "a_1,b_1,c_2". */
export const towerString = (towers: readonly SectionTower[]) =>
  towers.map(({ id, section }) => `${id}_${section}`).join(',')
