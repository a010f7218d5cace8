import { type Answers, yes } from '../answers'
import { channelsNear, channelVisits } from './channel'
import { dangers } from '../risk/dangers'
import { openAt } from '../risk/openProblems'
import { toDoCounts } from '../home/home'
import { addMenus } from '../menus'
import { dayTaskId, dueTowers, type Kind, runningTasks, workOf } from '../tasks/work'
import { distanceText, patrolTower, rules, visitThere } from './patrol'
import type { Person, World } from '../world'

addMenus('巡视', 140, ['智能签到', 'zhinengqiandao'])
addMenus('我的任务', 140, ['附近签到', 'zhinengqiandao_fujin'])

/** The towers of a person's tasks of today, the nearest first. */
const tasksNear = (world: World, me: Person, latitude: unknown, longitude: unknown, kind?: Kind) =>
  dueTowers(world, me.id, kind)
    .map(({ tower, task }) => {
      const metres = world.metresTo(tower.id, latitude, longitude)
      const ofTask = { taskFlag: 1, workIdForDay: dayTaskId(me, task.id, tower), ...workOf(world, task) }
      return { ...patrolTower(world, tower, me, metres), ...ofTask, metres }
    })
    .sort((a, b) => a.metres - b.metres)
const kindsByCode: Record<string, Kind> = { 1: 'periodic', 2: 'special', 3: 'supervision' }
const pictures = (paths: [path: string | undefined, picType: string][]) =>
  paths.flatMap(([path, picType]) => (path ? [{ filepath: path.replace(/^\//, ''), picType }] : []))
const kind = { workType: '1', workTypeStr: '周期巡视', workContent: '1', workContentStr: '本体巡视' }

function toDo(world: World, me: Person, latitude: unknown, longitude: unknown) {
  const towers = tasksNear(world, me, latitude, longitude).map(tower => {
    const visit = visitThere(world, tower.id, me.id)
    const open = openAt(world, tower.id)
    return {
      ...tower,
      objType: '1',
      countRecord: open.length,
      opAddr: visit?.addr,
      intime: visit?.intime,
      dangers: open.map(({ id, dangerRecordType, recordRemarks, recordStartTimeStr }) => ({
        id,
        dangerRecordType: dangerRecordType === '0' ? undefined : dangerRecordType,
        dangerousTypeName: { 1: '隐患', 2: '缺陷' }[dangerRecordType],
        recordRemarks,
        startTime: recordStartTimeStr,
      })),
      xunjianPics:
        visit && pictures([[visit.filepath, '1'], ...visit.photos.map(p => [p.filepath, '2'] as [string, '2'])]),
    }
  })
  const dispatched = runningTasks(world, me.id).flatMap(task => task.channelIds ?? [])
  const channels = channelsNear(world, me, latitude, longitude)
    .filter((channel, at) => at < 3 || dispatched.includes(channel.id))
    .map(channel => {
      const visit = channelVisits(world).find(one => one.opid === channel.opid)
      return {
        id: channel.id,
        ...kind,
        workContentStr: '通道巡视',
        towerName: channel.name,
        objType: '2',
        opId: channel.opid,
        opstatus: visit ? '1' : '-1',
        ismyflag: visit ? '1' : '0',
        todayFlag: '1',
        opAddr: visit?.inXxdz,
        intime: visit?.intime,
        latitudeBaidu: world.tower(channel.siginTower)!.latitudeBaidu,
        longitudeBaidu: world.tower(channel.siginTower)!.longitudeBaidu,
        distance: distanceText(channel.distance),
        xunjianPics: visit && pictures(visit.fileList.map(file => [file.filepath, file.filetype === '0' ? '1' : '2'])),
        metres: channel.distance,
      }
    })
  return [...towers, ...channels].sort((a, b) => a.metres - b.metres)
}
toDoCounts.taskNum = (world, me) => toDo(world, me, 36.66, 117.05).filter(row => row.opstatus !== '2').length

/** Patrol by position, and what waits around the user. */
export const answers: Answers = {
  'GET /xunshi/chooseTower': (params, world, { user }) => {
    const rows = tasksNear(world, user!, params.latitudeBaidu, params.longitudeBaidu, kindsByCode[params.xunshiDalei])
    if (params.simpleFlag) {
      const t = rows.slice(0, 12).map(row => ({ ...row, distanceDou: Math.round(row.metres) }))
      return { status: '0', t, flag: String(rules.metres) }
    }
    const size = Number(params.pageNum) || 15
    const from = ((Number(params.currentPage) || 1) - 1) * size
    return { t: rows.filter(row => row.towerName.includes(params.towerName ?? '')).slice(from, from + size) }
  },
  'POST /danger/getMyDangerCount': ({ current }, world) =>
    dangers(world).filter(danger => danger.recordUserId === current).length,
  'GET /xunshi/chooseTowerForDaiBan': ({ latitudeBaidu, longitudeBaidu, currentPage, pageNum }, world, { user }) => {
    const rows = toDo(world, user!, latitudeBaidu, longitudeBaidu)
    const size = Number(pageNum) || rows.length
    const from = ((Number(currentPage) || 1) - 1) * size
    return yes(rows.slice(from, from + size))
  },
}
