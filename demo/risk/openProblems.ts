import { part, type World } from '../world'
import { type Danger, dangers, openDangers } from './dangers'

interface Place {
  id: string
  towerId: string
  lineName: string
  towerNo: string
}
interface Problems {
  defects: (Place & { defectLevels: string; defectContent: string })[]
  hazards: (Place & { hazardLevel: string; hazardDescription: string })[]
}
/** Reports are graded by severity ("3" 危急), the register's hazards by level ("1" 一级), and the other way round. */
const otherGrade = (grade: string) => ({ 1: '3', 2: '2', 3: '1' })[grade] ?? '3'
/** Puts a reported defect or hazard among the open ones, at their end or their beginning. */
function put({ defects, hazards }: Problems, danger: Danger, world: World, at: 'push' | 'unshift') {
  const { id, recordTower: towerId, dangerRecordType, dangerRange, recordRemarks } = danger
  const { lineName = '', towerNo = '' } = world.tower(towerId) ?? {}
  const what = { id, towerId, lineName, towerNo }
  const text = `${lineName}${towerNo}${recordRemarks}`
  if (dangerRecordType === '2') defects[at]({ ...what, defectLevels: dangerRange, defectContent: text })
  if (dangerRecordType === '1') hazards[at]({ ...what, hazardLevel: otherGrade(dangerRange), hazardDescription: text })
}

/** The defects and hazards that are open at the towers, of both registers; what is reported joins them. */
export const openProblems = part(world => {
  const defects = ['杆号牌褪色', 'A相绝缘子破损1片', '地线防振锤移位', '塔材螺栓缺失3颗']
  const hazards = ['线下树木距导线不足6米', '塔基旁堆放砂石', '保护区内有吊车施工']
  const at = (step: number) => world.towers.filter(tower => tower.orders % step === 2)
  const made: Problems = {
    defects: at(4).map(({ id, lineName, towerNo }, index) => ({
      id: `defect-${id}`,
      towerId: id,
      lineName,
      towerNo,
      defectLevels: String((index % 3) + 1),
      defectContent: `${lineName}${towerNo}${defects[index % defects.length]}`,
    })),
    hazards: at(5).map(({ id, lineName, towerNo }, index) => ({
      id: `hazard-${id}`,
      towerId: id,
      lineName,
      towerNo,
      hazardLevel: String((index % 3) + 1),
      hazardDescription: `${lineName}${towerNo}${hazards[index % hazards.length]}`,
    })),
  }
  for (const danger of dangers(world)) put(made, danger, world, 'push')
  return made
})
/** What is closed, or reported once more, is not shown as it was. */
function forgetOpen(world: World, id: string) {
  const problems = openProblems(world)
  problems.defects = problems.defects.filter(defect => defect.id !== id)
  problems.hazards = problems.hazards.filter(hazard => hazard.id !== id)
}

/** The problems that only the register has were reported long ago, and wait for their repair. */
export function oldDangers(world: World): Danger[] {
  const { defects, hazards } = openProblems(world)
  const old = [
    ...defects.map(one => ({ ...one, type: '2', text: one.defectContent, grade: one.defectLevels })),
    ...hazards.map(one => ({ ...one, type: '1', text: one.hazardDescription, grade: otherGrade(one.hazardLevel) })),
  ]
  return old.map(({ id, towerId, type, text, grade }) => ({
    id,
    dangerRecordType: type,
    recordTower: towerId,
    recordUserId: 'u-liwei',
    recordRemarks: text,
    recordStartTimeStr: '2026-11-05 10:20:00',
    dangerRange: grade,
    taskDefinitionKey: 'sbzrcl_simple',
  }))
}
/** All that is open at a tower, as whoever patrols there sees it. */
export function openAt(world: World, towerId: string) {
  const known = openDangers(world, towerId)
  const { lineName = '', towerNo = '' } = world.tower(towerId) ?? {}
  const place = `${lineName}${towerNo}`
  const others = oldDangers(world).filter(
    old => old.recordTower === towerId && !dangers(world).some(({ id }) => id === old.id),
  )
  return [...known, ...others].map(one => ({ ...one, recordRemarks: one.recordRemarks.replace(place, '') }))
}

/** A report that was sent again because its answer was lost is still one record. */
export function storeDanger(world: World, danger: Danger) {
  const at = dangers(world).findIndex(one => one.id === danger.id)
  if (at >= 0) dangers(world)[at] = danger
  else dangers(world).unshift(danger)
  // whoever comes near the tower sees it too
  forgetOpen(world, danger.id)
  put(openProblems(world), danger, world, 'unshift')
}
