/*
 * Derives crossings and main crossings from the towers of the world, seeds the surveys made at
 * them, and answers the requests that list them or delete a survey. The surveys are not kept here:
 * they go to the shared detection store under the code JKJC, and `records` takes them out again.
 * Rows hold codes and ids, which are joined with dictionaries, lines, towers, teams and people on
 * each read. The list handlers name first and filter afterwards, since some conditions ask for
 * fields that exist only on the named row.
 */
import type { Crossing, MainCrossing, Measurement } from '@/domain/crossings/records'
import { type Answers, type Handler, no, page, yes } from '../answers'
import { deleted, mayDelete } from '../detection/saves'
import { detectionsOf, inDays, seedDetections, type StoredDetection } from '../detection/store'
import { dict, extendWorld, labelOf, part, teams, type World } from '../world'

// These are merged into dictionaries that the whole world shares, so a key used elsewhere would be
// overwritten by whichever assignment comes later. The functions below pass the same keys to
// `labelOf` as plain strings; a key renamed here must be renamed there too.
extendWorld(({ dictionaries }) => {
  Object.assign(dictionaries, {
    JCGL_KYW_TYPE: dict('1:电力线路', '2:公路', '3:铁路', '4:河流'),
    JCGL_KYW_METHOD: dict('1:上跨', '2:下穿'),
    JCGL_KYW_STATUS: dict('1:正常', '2:待处理'),
    JCGL_KYW_DEVICE: dict('1:激光测距仪', '2:经纬仪', '3:全站仪'),
    JCGL_KYW_IFHG: dict('1:合格', '0:不合格'),
    jc_across_type: dict('1:跨高速铁路', '2:跨高速公路', '3:跨重要输电通道'),
    jc_across_nz_type: dict('1:独立耐张段', '2:非独立耐张段'),
    jc_across_status: dict('1:已改造', '0:未改造'),
  })
})
/** The levels of each type of crossed object. */
export const levels: Record<string, ReturnType<typeof dict>> = {
  1: dict('11:0.4kV', '12:10kV', '13:35kV', '14:110kV', '15:220kV'),
  2: dict('21:高速公路', '22:一级公路', '23:乡村道路'),
  3: dict('31:高速铁路', '32:普通铁路'),
  4: dict('41:通航河流', '42:不通航河流'),
}

/** What is stored has codes and ids; their names are added when it is read. */
export type Entry = Crossing & { deptId: string; createUserId: string; createDate: string }
/**
 * `jckyid` is the id of the crossing that was measured. `surveydate` must begin with the day as
 * ten characters, because both the store entry and the date filter cut it there.
 */
export type Survey = Measurement & { jckyid: string; deptId: string; surveydate: string }

/** What the lines of the office cross: one place every 40 towers, each measured twice. The newest stand first. */
export const crossings = part(world =>
  world.towers
    .filter(tower => tower.orders % 40 === 20)
    .map((tower, index): Entry => ({
      id: `jk-${tower.id}`,
      voltageGrade: tower.voltageGrade,
      lineId: tower.lineId,
      towerId: tower.id,
      deptId: world.lines.find(line => line.id === tower.lineId)!.officeId,
      kywType: index % 2 ? '2' : '1',
      kywLevel: index % 2 ? '21' : '13',
      kywName: index % 2 ? '青银高速' : `35kV山前${index + 1}线`,
      kywMethod: '1',
      jckyStatus: index % 3 ? '1' : '2',
      isSameTower: '0',
      createUserId: 'u-sunhao',
      createDate: '2026-03-12 09:24:00',
    })),
)
/**
 * Wraps a survey in the fields that all detections share. A survey without a tower of its own
 * takes that of its crossing, so `jckyid` must then name an existing one, or the lookup throws. An
 * `ifhg` of '0' counts as failed; a missing one does not.
 */
export const asDetection = (world: World, record: Survey): StoredDetection<Survey> => ({
  id: record.id,
  code: 'JKJC',
  towerId: record.towerId ?? crossings(world).find(entry => entry.id === record.jckyid)!.towerId!,
  userId: record.surveyuser!,
  officeId: record.deptId,
  day: record.surveydate.slice(0, 10),
  failed: record.ifhg === '0',
  record,
})
// Each crossing gets two surveys, told apart by the end of the id: "-0" for April and "-1" for
// October.
seedDetections(world =>
  crossings(world)
    .filter(({ id }) => id.startsWith('jk-'))
    .flatMap(({ id, deptId }, index) =>
      ['2026-04-02', '2026-10-16'].map((surveydate, at) => {
        // The first crossing and each fifth after it (index 0, 5, 10) fail in October, so a failed
        // survey always has a passed one before it.
        const low = index % 5 === 0 && at === 1
        // The figures have to agree with the `bkywgd` of 11.2 set below: 15.3 - 11.2 = 4.1 and
        // 19.6 - 11.2 = 8.4. Change one and the others must follow.
        const heights = low ? { ddjl: '15.3', jkjj: '4.1', ifhg: '0' } : { ddjl: '19.6', jkjj: '8.4', ifhg: '1' }
        const survey = { distancesm: '42.5', angle: '27', surveywd: '18', device: '1', surveyuser: 'u-liwei' }
        const record = { id: `${id}-${at}`, jckyid: id, deptId, surveydate, bkywgd: '11.2', ...heights, ...survey }
        return asDetection(world, record)
      }),
    ),
)
/**
 * Asks the store anew on each call, so a survey deleted there is gone from the next list.
 */
export const records = (world: World) => detectionsOf<Survey>(world, 'JKJC').map(one => one.record)
/** Where a line crosses a motorway, that is a main crossing too. */
export const mainCrossings = part(world =>
  crossings(world)
    .filter(({ id, kywType }) => id.startsWith('jk-') && kywType === '2')
    .map(({ id, lineId, towerId, deptId, kywName }, index): MainCrossing => {
      // Neighbours are taken by their place in `world.towers`, not by their number, so the towers
      // of a line must stand together and in order, with three of them before the crossing.
      const at = world.towers.findIndex(tower => tower.id === towerId)
      // A crossing at index 19 gives the towers at 16, 18, 19 and 19: the tower of the crossing
      // closes both the span and the section.
      const [nzQ, kyX, kyD, nzZ] = [-3, -1, 0, 0].map(step => world.towers[at + step])
      return {
        id: `sk-${id}`,
        lineId,
        officeId: deptId,
        userId: 'u-liwei',
        acrossName: kywName,
        nzQTowerId: nzQ.id,
        nzZTowerId: nzZ.id,
        kyXTowerId: kyX.id,
        kyDTowerId: kyD.id,
        kyXJd: kyX.jdgps,
        kyXWd: kyX.wdgps,
        kyDJd: kyD.jdgps,
        kyDWd: kyD.wdgps,
        acrossType: '2',
        nzType: '1',
        milestone: `K${312 + index * 9}+450`,
        ...(index % 3 === 1 ? { status: '0' } : { status: '1', transformDateStr: '2025-11-08' }),
        bkyUnit: '岱东高速公路集团',
        bkyUserName: '马经理',
        bkyPhone: '13805319988',
      }
    }),
)

/**
 * An unknown or missing id gives undefined, which is why the callers read on with `?.`.
 */
export const lineOf = (world: World, id?: string) => world.lines.find(line => line.id === id)
/**
 * `teams` is an object keyed by name, so the id has to be searched among its values.
 */
export const teamOf = (id?: string) => Object.values(teams).find(team => team.id === id)
/**
 * A missing id is looked up as empty text, so optional fields can be passed in without a check.
 */
const towerNo = (world: World, id = '') => world.tower(id)?.towerNo
const empName = (world: World, id = '') => world.person(id)?.empName

/**
 * The type parameter lets a merged survey keep its extra fields. A level is looked up among those
 * of the row's own type: type '2' with level '21' gives 高速公路, while type '1' with '21' gives no
 * name. `office` is the whole team, not just its name.
 */
export const namedEntry = <R extends Entry>(world: World, row: R) => ({
  ...row,
  voltageGradeName: labelOf(world, 'VOLTAGE_GRADE', row.voltageGrade),
  lineName: lineOf(world, row.lineId)?.name,
  towerNo: towerNo(world, row.towerId),
  office: teamOf(row.deptId),
  kywTypeName: labelOf(world, 'JCGL_KYW_TYPE', row.kywType),
  kywLevelName: levels[row.kywType ?? '']?.find(level => level.value === row.kywLevel)?.label,
  kywMethodName: labelOf(world, 'JCGL_KYW_METHOD', row.kywMethod),
  jckyStatusName: labelOf(world, 'JCGL_KYW_STATUS', row.jckyStatus),
  isSameTowerName: labelOf(world, 'yes_no', row.isSameTower),
  createUserName: empName(world, row.createUserId),
})
/**
 * The survey is spread over its crossing, so `id` and `deptId` are those of the survey, while the
 * line, voltage grade and status come from the crossing. If the crossing is not found, the spread
 * adds nothing and those fields stay empty.
 */
export const namedRecord = (world: World, row: Survey) => ({
  ...namedEntry(world, { ...crossings(world).find(entry => entry.id === row.jckyid)!, ...row }),
  ifhgName: labelOf(world, 'JCGL_KYW_IFHG', row.ifhg),
  deviceName: labelOf(world, 'JCGL_KYW_DEVICE', row.device),
  surveyuserName: empName(world, row.surveyuser),
})
/**
 * Builds the six tower numbers by pattern, `nzQTowerId` giving `nzQTowerNo` and so on. `isTtsh`
 * and `voltageGrade` are worked out here rather than stored, so a filter on them needs the named
 * row.
 */
const namedMainCrossing = (world: World, row: MainCrossing) => ({
  ...row,
  ...Object.fromEntries(
    (['nzQ', 'nzZ', 'kyX', 'kyD', 'kyXTt', 'kyDTt'] as const).map(at => [
      `${at}TowerNo`,
      towerNo(world, row[`${at}TowerId`]),
    ]),
  ),
  kyXTtLineName: lineOf(world, row.kyXTtLineId)?.name,
  kyDTtLineName: lineOf(world, row.kyDTtLineId)?.name,
  lineName: lineOf(world, row.lineId)?.name,
  voltageGrade: lineOf(world, row.lineId)?.voltageGrade,
  officeName: teamOf(row.officeId)?.name,
  userName: empName(world, row.userId),
  acrossTypeName: labelOf(world, 'jc_across_type', row.acrossType),
  conclusionName: labelOf(world, 'jc_across_status', row.status),
  isTtsh: row.kyXTtTowerId || row.kyDTtTowerId ? '1' : '0',
})

/** Whether a row meets the conditions of these names; an empty one lets all pass. */
export const fits = (row: object, asked: Record<string, string>, ...keys: string[]) =>
  keys.every(key => !asked[key] || String(Reflect.get(row, key)) === asked[key])
/** Deletes the row of that id; the answer is that of all deletions. */
export function deleteFrom(rows: { id: string }[], id: string) {
  // The row is spliced out of the array that was passed in, so callers must hand over the stored
  // array and not a filtered copy.
  const at = rows.findIndex(row => row.id === id)
  // Without this return, `splice(-1, 1)` would remove the last row for an unknown id.
  if (at < 0) return no('记录不存在')
  rows.splice(at, 1)
  return yes(undefined, '1')
}

/**
 * The tower is compared after naming, because a survey may have none of its own and get it from
 * its crossing.
 */
export const surveysAtTower: Handler = ({ towerId, pageNo, pageSize }, world) => {
  const found = records(world).map(row => namedRecord(world, row))
  return page(
    found.filter(row => row.towerId === towerId),
    pageNo,
    pageSize,
  )
}

/**
 * Search texts arrive encoded a second time, line names for `decodeURI` and tower numbers for
 * `unescape`, so the two calls can't be swapped. A `proType` of JCKY narrows the towers to those
 * that have a crossing.
 */
export const crossing: Answers = {
  'GET /olvuDetectionJcky/getAllLine': ({ voltageGrade, lineName = '' }, world) => ({
    lineList: world.lines
      .filter(line => (!voltageGrade || line.voltageGrade === voltageGrade) && line.name.includes(decodeURI(lineName)))
      .map(({ id, name }) => ({ id, lineName: name })),
  }),
  'GET /olvuDetectionJcky/getAllTower': ({ lineId, towerNo = '', proType }, world) =>
    yes(
      world.towers
        .filter(tower => tower.lineId === lineId && tower.towerNo.includes(unescape(towerNo)))
        .filter(tower => proType !== 'JCKY' || crossings(world).some(entry => entry.towerId === tower.id)),
    ),
  'POST /olvuDetectionJcky/list': (asked, world) => {
    // Naming comes first because `towerNo` is not on the stored row. A row whose tower has no
    // number drops out even when no number is asked for.
    const found = crossings(world)
      .map(row => namedEntry(world, row))
      .filter(
        row =>
          fits(row, asked, 'lineId', 'towerId', 'voltageGrade', 'jckyStatus', 'isSameTower', 'createUserId') &&
          // whoever asks for a line sees it whole, whichever team looks after it
          (asked.lineId || fits(row, asked, 'deptId')) &&
          row.towerNo?.includes(unescape(asked.towerNoStr ?? '')) &&
          inDays(row.createDate.slice(0, 10), asked.qstartTime, asked.qendTime),
      )
    return page(found, asked.pageNo, asked.pageSize)
  },
  'POST /olvuDetectionJcky/listRecode': (asked, world, { user }) => {
    // `jckyStatus`, `voltageGrade` and `lineId` belong to the crossing and can be compared only
    // after the merge in `namedRecord`. The request calls the surveyor `opuserid`, so the value is
    // put under the row's own name for `fits`.
    const found = records(world)
      .map(row => namedRecord(world, row))
      .filter(
        row =>
          fits(row, asked, 'jckyid', 'ifhg', 'jckyStatus', 'voltageGrade', 'lineId', 'towerId') &&
          fits(row, { surveyuser: asked.opuserid }, 'surveyuser') &&
          // the teams all belong to the section
          (asked.deptId === teams.section.id || fits(row, asked, 'deptId')) &&
          inDays(row.surveydate.slice(0, 10), asked.qstartTime, asked.qendTime),
      )
    // The flag sits beside the page rather than in its rows: it depends on who asks, not on the
    // survey.
    return { ...page(found, asked.pageNo, asked.pageSize), flag: mayDelete(user) ? 'deleteTrue' : '' }
  },
  'POST /olvuDetectionJcky/deleteRecode': ({ id }, world) => deleted(world, id),
  'POST /detect/findAcrossesPage': (asked, world) => {
    // `detectUserId` is laid over any `userId` in the request, so that the condition on the row's
    // user follows the former.
    const found = mainCrossings(world)
      .map(row => namedMainCrossing(world, row))
      .filter(
        row =>
          fits(row, asked, 'lineId', 'officeId', 'voltageGrade', 'acrossType', 'nzType', 'status', 'isTtsh') &&
          fits(row, { ...asked, userId: asked.detectUserId }, 'userId', 'transformDateStr') &&
          row.acrossName?.includes(decodeURI(asked.acrossName ?? '')),
      )
    return page(found, asked.pageNo, asked.pageSize)
  },
}
