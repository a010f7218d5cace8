import { makeLine, teams } from '../world'

/** The line that is being accepted. It is not in service, so the world's lists of lines and towers do not have it. */
export const newLine = makeLine(['l-new', '220kV泉新线', '220', teams.first.id, 12, [117.05, 36.66], [117.09, 36.68]])
export const newTowers = newLine.towers.map(tower => ({ ...tower, lineStatus: '3' }))
export const newTower = (id?: string) => newTowers.find(tower => tower.id === id)
/** The group that accepts it, and its members. */
export const acceptanceGroup = { panelType: '1', lName: '验收一组', ysStage: '2', members: ['u-liwei', 'u-wangfang'] }
