export interface LineTower {
  id: string
  towerNo: string
}
/**
 * A chosen tower with its section. Neighbouring towers share a section, which goes by the id of its first tower: a
 * number would change with each section that a colleague adds.
 */
export interface SectionTower extends LineTower {
  section: string
}
/** The same as the server and the phone's database have it, with sections numbered from 1. */
export interface NumberedTower extends LineTower {
  section: number
}

/** The chosen towers with their sections. A section is a run of towers that stood one after the other in the list. */
export function sections(listed: readonly LineTower[], chosen: readonly LineTower[]): SectionTower[] {
  const ids = new Set(chosen.map(tower => tower.id))
  let section = ''
  return listed.flatMap(({ id, towerNo }, at) => {
    if (!ids.has(id)) return []
    if (!ids.has(listed[at - 1]?.id)) section = id
    return [{ id, towerNo, section }]
  })
}
const runs = (towers: readonly SectionTower[]) =>
  [...new Set(towers.map(tower => tower.section))].map(section => towers.filter(tower => tower.section === section))

/** The sections as people read them: "1-5,8". */
export const sectionText = (towers: readonly SectionTower[]) =>
  runs(towers)
    .map(run => (run.length > 1 ? `${run[0].towerNo}-${run.at(-1)!.towerNo}` : run[0].towerNo))
    .join(',')

export const numbered = (towers: readonly SectionTower[]): NumberedTower[] =>
  runs(towers).flatMap((run, at) => run.map(({ id, towerNo }) => ({ id, towerNo, section: at + 1 })))
export const fromNumbered = (towers: readonly NumberedTower[]): SectionTower[] =>
  towers.map(tower => ({ ...tower, section: towers.find(({ section }) => section === tower.section)!.id }))

/** The towers as the server takes them, each by its id and section: "a_1,b_1,c_2". */
export const towerString = (towers: readonly SectionTower[]) =>
  numbered(towers)
    .map(({ id, section }) => `${id}_${section}`)
    .join(',')
/** Reads them again; the server tells the towers' numbers beside them. */
export const towersIn = (text: string, named: readonly { towerId: string; towerNo: string }[]) =>
  fromNumbered(
    text
      .split(',')
      .filter(Boolean)
      .map(entry => {
        const [id, section] = entry.split(/_(?=\d+$)/)
        return { id, towerNo: named.find(({ towerId }) => towerId === id)?.towerNo ?? '', section: Number(section) }
      }),
  )
