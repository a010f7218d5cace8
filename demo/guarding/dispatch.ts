/*
 * Lets the office create guarding tasks and put points under them, and serves the choices that its
 * forms offer. A task names a theme and its rules, and a point belongs to a task and ties a guard
 * to a tower, either directly or through a hazard. Both are kept in the shared guarding store,
 * from which the guard's handlers in duty.ts read them. A task must therefore exist before a point
 * can be saved. Stored rows hold codes and ids, and the lists turn these into labels, names and
 * positions when they are read.
 */
import { type Answers, no, yes } from '../answers'
import { addMenus } from '../menus'
import { recordOf } from '../register/store'
import { labelOf, teams } from '../world'
import { cars, guarding, hazardsOn, ranges, rules, themes } from './store'

addMenus('蹲守管理', 1453, ['蹲守任务派发', 'dunShouTask'])

/**
 * Drops empty pieces, so a trailing comma adds no blank id: a,b, gives a and b.
 */
const ids = (joined = '') => joined.split(',').filter(Boolean)

/** The office's side: tasks, their points, and who guards them. */
export const answers: Answers = {
  'GET /dunshou/findDuanDianTask': ({ companyId }, world) =>
    guarding(world)
      .tasks.filter(task => task.companyId === companyId)
      .map(task => ({
        ...task,
        themeName: themes.find(theme => theme.id === task.themeId)?.themeName,
        dundianTypeStr: labelOf(world, 'DUNSHOU_TYPE', task.dundianType),
      })),
  'GET /dunshou/findolvuDundianLocationList': ({ taskId }, world) =>
    guarding(world)
      .points.filter(point => point.taskId === taskId)
      .map(({ players: _, ...point }) => ({
        ...point,
        userName: world.person(point.userId)?.empName,
        tel: world.person(point.userId)?.mobileNumber,
        dundianTypeStr: labelOf(world, 'DUNSHOU_TYPE', point.dundianType),
        dundianRangeStr: ranges.find(range => range.value === point.dundianRange)?.label,
        jdBaidu: world.tower(point.towerId)?.longitudeBaidu,
        wdBaidu: world.tower(point.towerId)?.latitudeBaidu,
      })),
  'GET /dunshou/findOffice': () => yes(Object.values(teams).map(({ id, name }) => ({ id, name }))),
  'GET /dunshou/fiaDunShouRenYuan': ({ id }, world) =>
    world.people
      .filter(person => person.office.id === id)
      .map(({ id: userId, empName, mobileNumber }) => ({ id: userId, empName, mobileNumber })),
  'GET /dunshou/getdunshoufanwei': () => ranges,
  'GET /dunshou/getdunshouType': (_, world) => world.dictionaries.DUNSHOU_TYPE,
  'GET /dunshou/findLineList': ({ companyId }, world) =>
    world.lines.filter(line => line.companyId === companyId).map(({ id, name }) => ({ id, lineName: name })),
  'GET /dunshou/findDunshouObject': ({ lineId }, world) =>
    world.towers.filter(tower => tower.lineId === lineId).map(({ id, towerName }) => ({ id, towerName })),
  'GET /dunshou/findDunshouObjectList': ({ lineId }, world) =>
    hazardsOn(world, lineId).map(({ id, lineName, towerNo }) => ({
      id,
      lineName,
      towerNos: towerNo,
      discovererName: world.person(recordOf(world, 'hazard', id)?.foundUser ?? '')?.empName,
    })),
  'POST /dunshou/save'(asked, world) {
    const { taskId, userId, dundianRange, dundianType, objectId, palyers } = asked
    // The object may be a tower or a hazard; a hazard is traced to the tower it is recorded at.
    // Distance checks at sign-in use this towerId, so it must end up as a known tower, which the
    // test below makes sure of.
    const towerId = world.tower(objectId)?.id ?? recordOf(world, 'hazard', objectId)?.towerId ?? ''
    // The name arrives URI-encoded and is stored decoded.
    const locationName = decodeURI(asked.locationName ?? '')
    const complete = locationName && world.person(userId) && dundianRange && dundianType && world.tower(towerId)
    // A missing field and an unknown task get the same refusal, and nothing is stored in either
    // case.
    if (!complete || !guarding(world).tasks.some(task => task.id === taskId)) return no('保存失败，信息不完整')
    // The new id becomes the start of the day ids that guards send, where duty.ts cuts at the @
    // sign, so an id may not contain that character. objectId is kept beside towerId, so a point
    // set at a hazard still shows which one.
    guarding(world).points.push({
      id: world.newId(),
      taskId,
      locationName,
      userId,
      dundianRange,
      dundianType,
      objectId,
      towerId,
      players: ids(palyers),
    })
    return yes()
  },

  'POST /dunshou/findDunShouTheme': () => ({
    themeList: themes.map(({ id, themeName }) => ({ id, themeName })),
    reluList: rules,
    carList: cars,
  }),
  'POST /dunshou/insertDunShouTask'(asked, world) {
    const { taskName, themeId, dundianType, dundianLevel, taskType, shootLimit, reluIds, companyId, remarks } = asked
    const ruleIds = ids(reluIds)
    // ruleIds[0] stands for the whole list: at least one rule is required. Company, remarks and
    // dates may be missing.
    if (![taskName, themeId, dundianType, dundianLevel, taskType, shootLimit, ruleIds[0]].every(Boolean))
      return no('保存失败，信息不完整')
    // New tasks go to the front, so the office sees the latest first, and the search by theme in
    // duty.ts, which takes the first match, finds the newest task of that theme.
    guarding(world).tasks.unshift({
      id: world.newId(),
      taskName,
      themeId,
      dundianType,
      dundianLevel,
      taskType,
      shootLimit,
      companyId,
      remarks,
      taskStartStr: asked.taskStartStr ?? '',
      taskEndStr: asked.taskEndStr ?? '',
      ruleIds,
    })
    return yes()
  },
}
