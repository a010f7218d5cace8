import { type Answers, type Handler, page, yes } from '../answers'
import { warningCounts, warnings } from '../detectionmanagement/warnings'
import { addMenus, commonMenus } from '../menus'
import { unreadCount } from '../messages/messages'
import { byDistance, patrolTower } from '../patrol/patrol'
import { openProblems } from '../risk/openProblems'
import { extendWorld, part, type Person, type World } from '../world'

addMenus('我的工作', 220, ['待签名', 'signList'])
addMenus('无人机', 300, ['通道飞行', 'uavTongdao'], ['隐患点飞行', 'uavDangerPoint'], ['飞行录屏', 'uavScreenView'])
extendWorld(world => {
  for (const id of ['u-chenfei', 'u-xuming']) world.person(id)!.roles.push({ enname: 'UAV_USER_FLAG', dataScope: '8' })
})

/** What waits for a signature, by its task; who signs takes it out. */
export const pendingSignatures = part(() =>
  Array.from({ length: 12 }, (_, index) => ({
    title: `台账变更申请${index + 1}`,
    createDate: `2026-12-${String(25 - index).padStart(2, '0')}`,
    message: '更换导线，请签名确认',
    objId: `sign-${index + 1}`,
    status: '1',
    taskId: `task-${index + 1}`,
  })),
)

/** The towers near a person with their open problems. The maintenance cloud answers no `basCSection`. */
const nearby =
  (cloud: boolean): Handler =>
  ({ latitudeBaidu, longitudeBaidu }, world, { user }) => {
    const { defects, hazards } = openProblems(world)
    return yes(
      byDistance(world, latitudeBaidu, longitudeBaidu)
        .slice(0, 10)
        .map(({ tower, metres }) => {
          const bemrDefectRecordList = defects.filter(defect => defect.towerId === tower.id)
          const bemrHazardRecordList = hazards.filter(hazard => hazard.towerId === tower.id)
          // Order matters: members written later replace those of the same name from
          // `patrolTower`, as `basCTower` would. The counts are the lengths of the lists sent
          // along, so number and list agree.
          return {
            ...patrolTower(world, tower, user!, metres),
            ...(!cloud && { basCSection: { basCLine: { xlid: tower.lineId, lineName: tower.lineName } } }),
            // the GPS position goes by these names here
            basCTower: { ...tower, latitudeBaidu: tower.wdgps, longitudeBaidu: tower.jdgps },
            defectCount: bemrDefectRecordList.length,
            hiddenDangerCount: bemrHazardRecordList.length,
            ...warningCounts(warnings(world).filter(warning => warning.towerid === tower.id)),
            bemrDefectRecordList,
            bemrHazardRecordList,
          }
        }),
    )
  }
/**
 * The rows go out under `t`, without the usual wrapping of `yes`. Distance is worked out once per
 * hazard, then serves both the limit of 3000 metres and the order, nearest first.
 */
const dangersNear: Handler = ({ recordJdBaidu, recordWdBaidu }, world) => ({
  t: openProblems(world)
    .hazards.map(hazard => ({ ...hazard, metres: world.metresTo(hazard.towerId, recordWdBaidu, recordJdBaidu) }))
    .filter(one => one.metres < 3000)
    .sort((a, b) => a.metres - b.metres)
    .map(({ id, lineName, towerNo, hazardDescription }) => ({
      id,
      dangerRecordType: '1',
      dangerousTypeName: '隐患',
      lineName,
      towerNo,
      recordRemarks: hazardDescription,
    })),
})

type Count = (world: World, me: Person) => number
/**
 * Counts rows by the start of the tower id: `l-qd-001` belongs to the line `l-qd`. This needs
 * tower ids to begin with their line's id, and an office without lines gets 0.
 */
const ofTeam = (world: World, me: Person, rows: { towerId: string }[]) =>
  rows.filter(({ towerId }) => world.lines.some(l => l.officeId === me.office.id && towerId.startsWith(l.id))).length
/** What waits for a person, by the names of the server's answer; a feature sets its own count. */
export const toDoCounts: Record<'defectsNum' | 'dangerNum' | 'recordNum' | 'dunshouNum' | 'taskNum', Count> = {
  defectsNum: () => 0,
  // At most 3 are reported, so seven hazards give 3 and two give 2.
  dangerNum: (world, me) => Math.min(3, ofTeam(world, me, openProblems(world).hazards)),
  recordNum: (world, me) => Math.min(2, ofTeam(world, me, openProblems(world).defects)),
  dunshouNum: () => 0,
  taskNum: () => 0,
}

/** The homes with their counts, and the pending signatures. */
export const answers: Answers = {
  'POST /flowSign/signList': ({ pageNo, pageSize }, world) => page(pendingSignatures(world), pageNo, pageSize),
  'POST /sys/saveMenuForCommon': ({ userId, menuIds }, world) => {
    // Replaces the whole earlier choice. Splitting an empty text gives one empty entry, which the
    // filter removes, so a user can clear his menus.
    commonMenus(world).set(userId, menuIds.split(',').filter(Boolean))
    return 'y'
  },

  'GET /xunshi/chooseTowerForIndex': nearby(false),
  'GET /xunshi/chooseTowerForIndexTwo': nearby(false),
  'GET /danger/getRecordByDistance': dangersNear,
  'POST /backLog/getDaiBanShuLiang': ({ userid }, world) => {
    const me = world.person(userid)!
    // Each count runs now, so a feature may put its own into the table at any time before the
    // request.
    const counts = Object.entries(toDoCounts).map(([name, count]) => [name, count(world, me)])
    return yes({ ...Object.fromEntries(counts), messageNum: unreadCount(world, userid) }, '1')
  },
  'GET /gdglAlarmPatrol/getAlarmShenpiList': () => ({ status: '0' }),
  'GET /passageway/getConfigure': () => yes({ width: 75, height: 90 }),
}
export const cloudAnswers: Answers = {
  'GET /base/app/chooseTowerForIndex': nearby(true),
  'GET /base/app/chooseTowerForIndexTwo': nearby(true),
  'GET /defect/app/getRecordByDistance': dangersNear,
}
