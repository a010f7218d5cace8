/*
 * Keeps the ledgers of lines and towers and answers the requests that read, correct and count
 * them. Lines have a record of their own beside the line in the world, and saving writes both;
 * towers have none, and their details are put on the world's own objects. After a correction or a
 * deletion `arrangeTowers` must run, since each line holds a list of its towers in service that
 * would otherwise be stale. The corrections are written once and offered under two sets of paths,
 * the cloud's with a flatter answer.
 */
import { type Answers, type Handler, no, page, yes } from '../answers'
import { addLedger, type LedgerRow, ledgers, prepare, takeOut } from './applications'
import { crossing, fits } from './crossings'
import { tracksTo } from '../maps/tracks'
import { addMenus } from '../menus'
import { byDistance, patrolTower } from '../patrol/patrol'
import { patrolsOf, within } from '../tasks/work'
import { dict, extendWorld, labelOf, type Line, part, teams, type Tower, type World } from '../world'

addMenus(
  '杆塔台账',
  400,
  ['线路台账', 'taiZhangList'],
  ['我的杆塔', 'myTower'],
  ['杆塔导航', 'towerlist'],
  ['附近杆塔', 'nearbyTowerTwo'],
)
addMenus('台账管理', 410, ['杆塔修改', 'lineIndexToTowerModify'], ['运检站', 'deptList'])
// a guard has the list too: he looks for the tower that he is to watch
addMenus('蹲守看护', 2000, ['附近杆塔列表', 'nearbyTower'])

// Puts the details on the tower objects themselves, so whoever holds a tower sees them.
// `towerDetails` is a constant declared further down; this function can therefore run only after
// the module has loaded.
extendWorld(({ dictionaries, towers }) => {
  for (const tower of towers) Object.assign(tower, towerDetails(tower.orders))
  Object.assign(dictionaries, {
    PYLON_MATERIAL: dict('1:角钢塔', '2:钢管塔', '3:水泥杆', '4:钢管杆'),
    TOWER_PROP: dict('1:直线', '2:耐张', '3:转角', '4:终端'),
    TOWER_LANDFORM: dict('1:平地', '2:丘陵', '3:山地', '4:河网'),
    TOWER_TYPE: dict('1:杆塔', '2:门型架'),
    ASSET_OWNER: dict('1:泉城供电公司', '2:岱东省电力公司'),
    MANAGER_ORG: dict('1:泉城供电公司输电运检室', '2:岱东送变电公司'),
    JCGL_IS_TTSH: dict('1:是', '0:否'),
    inspectcycle: dict('7:每周', '15:每半月', '30:每月', '90:每季度'),
    inspectcyclemajor: dict('30:每月', '60:每两月', '180:每半年'),
    STATUS: dict('1:在运', '0:停运', '2:未投运'),
    ASSET_PROP: dict('1:省(直辖市、自治区)公司', '2:国家电网公司', '3:用户'),
    JCGL_YES_NO: dict('1:是', '2:否'),
  })
})

/** The client encodes ledger texts once more, on top of the encoding of the request. */
const decoded = (text = '') => decodeURI(text)
/**
 * Reduced to id and name, since this list is sent to the client as it is.
 */
const teamList = Object.values(teams).map(({ id, name }) => ({ id, name }))

// ---- lines ------------------------------------------------------------------------------------------------------

export const lineRecords = part(world => new Map(world.lines.map(line => [line.id, newLineRecord(world, line)])))
/**
 * Copies the values of the line, so later changes to one don't reach the other by themselves. The
 * length is reckoned from the towers: 100 of them give "38.0", as text. A line without towers has
 * no `nameTower`.
 */
const newLineRecord = (world: World, { id, name, voltageGrade, companyId, officeId, towers }: Line) => ({
  id,
  lineName: name,
  companyId,
  voltageGrade,
  voltageGradeStr: labelOf(world, 'VOLTAGE_GRADE', voltageGrade) ?? '',
  whTeam: officeId,
  status: '1',
  assetProp: '1',
  runDate: '2009-06-18',
  lineLength: (towers.length * 0.38).toFixed(1),
  startLocation: '泉城变电站',
  endLocation: `${name.at(-3)}山变电站`,
  nameTower: towers[0]?.id,
  nameTowerName: towers[0]?.towerName,
  dsjLine: { lineStatus: '在运', zcxz: '省(直辖市、自治区)公司', isDw: '否', isBzh: '是' } as Record<string, string>,
})
/**
 * Derived from the function, so a field added there is known to the save and list handlers at
 * once.
 */
type LineRecord = ReturnType<typeof newLineRecord>
/**
 * Lists want the id as `lineId`; the form gets the record with its plain `id`. The result is a
 * copy, and the stored record stays without the team's name.
 */
export const lineRow = ({ id, ...line }: LineRecord) => ({
  lineId: id,
  ...line,
  whTeamName: teamList.find(team => team.id === line.whTeam)?.name,
})

const lineLedger: Answers = {
  'POST /taiZhang/listForTaiZhang': (asked, world) => {
    // Compares the stored records, whose team is still called `whTeam`, before they are turned
    // into rows.
    const found = [...lineRecords(world).values()].filter(
      line =>
        line.lineName.includes(decoded(asked.lineName)) &&
        fits(line, asked, 'voltageGrade', 'whTeam') &&
        within(line.runDate ?? '', asked.beginRunDate, asked.endRunDate),
    )
    return page(found.map(lineRow), asked.pageNo, asked.pageSize)
  },
  'POST /taiZhang/loadMenu': (_asked, world) => yes({ voltageGrades: world.dictionaries.VOLTAGE_GRADE }),
  'POST /taiZhang/formForTaiZhang': ({ id }, world, { user }) => {
    const line = lineRecords(world).get(id)
    // No id means a new line, and the form then starts with the company of the user.
    if (id && !line) return no('线路不存在')
    return yes({
      basCLine: line ?? { companyId: user!.companyId, dsjLine: {} },
      voltageGrades: world.dictionaries.VOLTAGE_GRADE,
      nameTowers: world.towers.filter(tower => tower.lineId === id),
    })
  },
  'POST /taiZhang/checkName': ({ lineName, companyId }, world) =>
    [...lineRecords(world).values()].some(line => line.lineName === lineName && line.companyId === companyId)
      ? 'Y'
      : 'N',
  'POST /taiZhang/saveForTaiZhang': (_asked, world, { json, user }) => {
    // The order of the spread matters: the user's team is a default that the sent data may
    // replace, while the id comes last so that an empty one gives way to a new id.
    const line: LineRecord = { whTeam: user!.office.id, ...json, id: json.id || world.newId() }
    lineRecords(world).set(line.id, line)
    const { id, lineName: name, voltageGrade, companyId, whTeam: officeId } = line
    // The world has its own line object, which the pickers and tower lists read, so it must follow
    // the record. Of a known line just the name and voltage grade are carried over; a new one
    // starts without towers.
    const known = world.lines.find(one => one.id === id)
    if (known) Object.assign(known, { name, voltageGrade })
    else world.lines.push({ id, name, voltageGrade, companyId, officeId, towers: [] })
    return yes()
  },
  'GET /bas/getDataForCommon': ({ type, deptId }, world) =>
    type === '2'
      ? { empList: world.people.filter(person => !deptId || person.office.id === deptId) }
      : { officeList: teamList },
}

// ---- towers -----------------------------------------------------------------------------------------------------

/** What the ledger knows of a tower beside its place. */
export const towerDetails = (orders: number) => ({
  status: '1',
  lockStatus: orders % 9 === 4 ? '1' : '0',
  towerType: '1',
  pylonMaterial: orders % 11 === 5 ? '2' : '1',
  pylonModel: orders % 7 === 4 ? '5B1-J2' : '5B1-ZBC3',
  towerLandform: orders % 5 === 2 ? '2' : '1',
  nominalHeight: String(27 + (orders % 6) * 3),
  pylonHeight: String(38 + (orders % 6) * 3),
  spanLength: String(360 + ((orders * 37) % 90)),
  inspectcycle: '30',
  inspectcyclemajor: '60',
  assetOwner: '1',
  managerOrg: '1',
  assetProp: '1',
  zcxz: '省(直辖市、自治区)公司',
  dsjTower: { pmsId: `PMS${String(orders).padStart(5, '0')}`, sbState: '在运', tyTime: '2009-06-18', isTgjs: '2' },
})
/**
 * Holds because each tower got its details when the world was extended. For orders 4 they are:
 * locked (4 % 9 = 4), model 5B1-J2 (4 % 7 = 4), nominal height 27 + 4 * 3 = 39, and span 360 +
 * (148 % 90) = 418.
 */
type LedgerTower = Tower & ReturnType<typeof towerDetails>
/** A tower that is in the ledger by now. `world.tower` finds deleted ones too, as records name them. */
export const towerInLedger = (world: World, id: string) =>
  (world.towers as LedgerTower[]).find(tower => tower.id === id)
/**
 * Towers out of service are included, unlike in `line.towers`. The filter makes a new array, so
 * sorting leaves the order of `world.towers` alone, on which other code may rely.
 */
const towersOf = (world: World, lineId: string) =>
  (world.towers as LedgerTower[]).filter(tower => tower.lineId === lineId).sort((a, b) => a.orders - b.orders)
/** Gives each line its towers in service anew, and each tower the place that it has been given. */
function arrangeTowers(world: World) {
  // Corrections write `jdgps` and `wdgps`; the second pair of fields has to be brought into line
  // with them.
  for (const tower of world.towers) Object.assign(tower, { longitudeGps: tower.jdgps, latitudeGps: tower.wdgps })
  for (const line of world.lines) {
    // Built anew rather than patched, so a tower moved to another line leaves the old list and
    // enters the new one in the same pass. A tower without `dsjTower` counts as in service.
    line.towers = towersOf(world, line.id).filter(({ dsjTower }) => dsjTower?.sbState !== '停运')
  }
}

addLedger({
  label: '杆塔',
  code: '08',
  table: 'BAS_C_TOWER',
  // This is the world's own array, so what is added or removed through the ledger changes the
  // world directly.
  rows: world => world.towers as unknown as LedgerRow[],
  // A tower's state stands in this inner object, not on the row as with equipment.
  state: row => row.dsjTower,
  applications: true,
  changed: arrangeTowers,
})

/** One level of the catalogue of tower types, which has three: projects, their bid sections, and the types of each. */
const catalogue = (parent: string, names: string[]) => names.map((name, index) => ({ id: `${parent}${index}`, name }))
/** The tower types of every bid section. */
const towerTypes = ['ZBC1', 'ZBC3', 'J2', 'DJ']
/** The id of a type ends in its place among those of the section: "p1-0-2" is J2. */
const typeWithId = (id?: string): string | undefined => towerTypes[Number(id?.at(-1))]

/**
 * The three levels of the catalogue hang together by id: "p1" asks for its sections and gets
 * "p1-0" and "p1-1", and "p1-0" gives the types "p1-0-0" to "p1-0-3". Since `typeWithId` reads a
 * single last character, a section can have no more than ten types.
 */
const towerLedger: Answers = {
  'POST /towerTaiZhang/towerListForTaiZhang': (asked, world, { user }) => {
    const { lineId, deptId, status, startDateStr, endDateStr, towerNo = '' } = asked
    const line = world.lines.find(one => one.id === lineId)
    // The state is text in the ledger and a digit in the request: '0' asks for 停运, and '1' for
    // whatever is not that. The team is compared with that of the line, so `deptId` lets either
    // the whole line through or nothing.
    const found = towersOf(world, lineId).filter(
      ({ dsjTower, ...tower }) =>
        tower.towerNo.includes(towerNo) &&
        (!status || status === (dsjTower.sbState === '停运' ? '0' : '1')) &&
        (!deptId || deptId === line?.officeId) &&
        within(dsjTower.tyTime ?? '', startDateStr, endDateStr),
    )
    // a team's leader owns the equipment of its lines
    const owner = user!.roleEname === 'yjzzr' && user!.office.id === line?.officeId
    return { ...page(found, asked.pageNo, asked.pageSize), flag: owner ? '1' : '' }
  },
  'POST /towerTaiZhang/loadMenu': ({ xlid }, world) =>
    yes({
      voltageGrades: world.dictionaries.VOLTAGE_GRADE,
      basCLine: { id: xlid, lineName: world.lines.find(line => line.id === xlid)?.name },
    }),
  'POST /towerTaiZhang/towerFormForTaiZhang': ({ id, lineId, beforeId }, world) => {
    const line = world.lines.find(one => one.id === lineId)
    // Uses `world.tower`, which also finds towers that have left the ledger, so a successor can be
    // drawn up for them.
    const before = beforeId && world.tower(beforeId)
    // Without an id the form starts with the line and its voltage grade.
    const known = id ? towerInLedger(world, id) : { lineId, voltageGrade: line?.voltageGrade }
    // A predecessor takes precedence over `id`. Its values are copied with an empty id, so that
    // they are saved as a new tower.
    const tower = before ? { ...before, id: '' } : known
    if (!tower) return no('杆塔不存在')
    const { pylonModel, dsjTower } = tower as { pylonModel?: string; dsjTower?: { pylonModelId?: string } }
    // A type chosen from the catalogue is stored as an id, and its name wins over the model text.
    // With no such id `typeWithId` gives undefined and the text stays.
    const basCTower = { ...tower, pylonModel: typeWithId(dsjTower?.pylonModelId) ?? pylonModel }
    return yes({ basCTower, beforeSb: before || undefined, voltageGrades: world.dictionaries.VOLTAGE_GRADE })
  },
  'GET /towerTaiZhang/getBasTowerProject': () => yes(catalogue('p', ['国网通用设计2011版', '国网通用设计2017版'])),
  'GET /towerTaiZhang/getBasTowerTypeBids': ({ pId }) => yes(catalogue(`${pId}-`, ['5B1模块', '5E3模块'])),
  'GET /towerTaiZhang/getBasTowerType': ({ pId }) => yes(catalogue(`${pId}-`, towerTypes)),
  'POST /towerTaiZhang/checkPmsRepeat': ({ pmsId, lineId }, world) => ({
    count: towersOf(world, lineId).filter(tower => tower.dsjTower.pmsId === pmsId).length,
  }),
  'POST /towerTaiZhang/checkUpdate': prepare('杆塔'),
  'GET /baseChange/tingYun': ({ ids, type }, world) => {
    // `type` is the code of a ledger, '08' for towers or that of a kind of equipment, so this one
    // request serves them alike.
    const kind = ledgers.find(ledger => ledger.code === type)
    const row = kind?.rows(world).find(one => one.id === ids)
    // Failure is answered with `yes` as well; just the text tells the client what happened.
    if (!kind || !row) return yes('设备不存在，停运失败')
    takeOut(world, kind, row)
    return yes('停运成功')
  },
}

// ---- pickers, and the way to a tower ----------------------------------------------------------------------------

const ownTowers = part(() => new Map<string, Set<string>>())
/**
 * The first call for a user puts two towers on the list. The set is kept even when emptied, so
 * towers that were removed don't come back. Callers get the set itself and change it directly.
 */
const ownOf = (world: World, userId: string) => {
  const all = ownTowers(world)
  if (!all.has(userId)) all.set(userId, new Set(['l-qd-012', 'l-qd-013']))
  return all.get(userId)!
}
/**
 * The list of own towers passes over ids that are no longer in the ledger: `?? []` makes `flatMap`
 * drop them.
 */
const pickers: Answers = {
  'GET /bas/chooseLine': (_asked, world) => yes(world.lines.map(({ id, name }) => ({ xlid: id, lineName: name }))),
  'GET /bas/chooseAddTower': ({ xlid, towerName, currentPage, pageNum }, world) => {
    const name = decodeURIComponent(towerName)
    const found = towersOf(world, xlid).filter(tower => tower.towerName.includes(name))
    // The client wants the bare list of the asked page, without the wrapping that `page` puts
    // round it.
    return yes(page(found, currentPage, pageNum).t.list)
  },
  'POST /user/addMyTower': ({ towerIds, ownerId }, world) => {
    // The ids come joined by commas. Adding one twice does nothing, as they go into a set.
    for (const id of towerIds.split(',')) ownOf(world, ownerId).add(id)
    return yes()
  },
  'POST /user/deleteMyTower': ({ towerIds, ownerId }, world) => {
    for (const id of towerIds.split(',')) ownOf(world, ownerId).delete(id)
    return yes()
  },
  'GET /bas/getMyTower': ({ ownerId }, world) =>
    yes([...ownOf(world, ownerId)].flatMap(id => towerInLedger(world, id) ?? [])),
  'GET /bas/towerDaohang': ({ towerName = '', towerNo = '', longitudeBaidu, latitudeBaidu }, world, { user }) => {
    // Searches the towers of all lines; texts left out are empty and match each tower.
    const found = world.towers.filter(tower => tower.towerName.includes(towerName) && tower.towerNo.includes(towerNo))
    // The cut to 30 comes after `byDistance`, so its order decides which towers are left. The
    // colour changes at a kilometre: 999 metres gives the green, 1000 the grey. A tower without
    // tracks gets undefined rather than an empty list.
    return yes(
      byDistance(world, latitudeBaidu, longitudeBaidu, found)
        .slice(0, 30)
        .map(({ tower, metres }) => ({
          ...patrolTower(world, tower, user!, metres),
          distanceColor: metres < 1000 ? '#12713b' : '#51606e',
          latitudeBaidu: tower.latitudeBaidu,
          longitudeBaidu: tower.longitudeBaidu,
          basCMapPlacemarkList: tracksTo(world, tower.id).length ? tracksTo(world, tower.id) : undefined,
        })),
    )
  },
}

// ---- towers corrected without an application, on the main server and on the province's cloud --------------------

const lockTowers = (towers: LedgerTower[], lock: string) => {
  // Any value but '1' unlocks. The towers are changed in place, and the answer counts those found,
  // not the ids that were sent.
  for (const tower of towers) tower.lockStatus = lock === '1' ? '1' : '0'
  return yes(`${towers.length}基杆塔${lock === '1' ? '锁定' : '解锁'}成功`, '1')
}
/**
 * The keys are the last part of the path; each server puts its own prefix before them further
 * down. What is added here appears on both.
 */
const edits: Record<string, Handler> = {
  findLinesPage: ({ lineName, pageNo, pageSize }, world) => {
    const found = [...lineRecords(world).values()].filter(line => line.lineName.includes(decoded(lineName)))
    return page(found, pageNo, pageSize)
  },
  findTowersPage: ({ lineId, towerName, pageNo, pageSize }, world) => {
    const found = towersOf(world, lineId).filter(tower => tower.towerName.includes(decoded(towerName)))
    return page(found, pageNo, pageSize)
  },
  // Takes in the towers out of service too, as `towersOf` doesn't leave them out.
  updateLockStatusByLineId: ({ lineId, lockStatus }, world) => lockTowers(towersOf(world, lineId), lockStatus),
  // The ids are split before comparing; a search in the joined text would also hit an id that is
  // part of a longer one.
  batchChangeLockStatus: ({ towerIds, objType }, world) =>
    lockTowers(
      (world.towers as LedgerTower[]).filter(tower => towerIds.split(',').includes(tower.id)),
      objType,
    ),
  // The lines are sent along because the form lets a tower be moved to another one.
  getTowerData: ({ id }, world) => {
    const bCTower = towerInLedger(world, id)
    const lineList = world.lines.map(line => ({ id: line.id, lineName: line.name }))
    return bCTower ? yes({ bCTower, lineList }) : no('杆塔不存在')
  },
  saveTowerModify: ({ id, ...sent }, world) => {
    const tower = towerInLedger(world, id)
    if (!tower) return no('杆塔不存在')
    const encodedTwice =
      'towerName towerNo pylonPmsid pylonModel assetOwner managerOrg assetProp towerXzqy descriptions'
    // The client must send the whole form: a listed field that is missing is decoded to empty text
    // and then overwrites the stored one.
    for (const key of encodedTwice.split(' ')) sent[key] = decoded(sent[key])
    const lineName = world.lines.find(line => line.id === sent.lineId)?.name
    // `lineName` is taken from the line and not from what was sent, so the two can't differ.
    // Orders of '12' become the number 12, while empty text, '0' or a word gives no usable number
    // and keeps the old place.
    Object.assign(tower, sent, { lineName, orders: Number(sent.orders) || tower.orders })
    // Comes after the assignment, because line, order and position may all have changed.
    arrangeTowers(world)
    return yes(undefined, '1')
  },
  // An unknown id is answered like a deletion that worked, so repeating the request does no harm.
  // The check on `at` keeps `splice` from removing the last tower.
  deleteTowerById: ({ id }, world) => {
    const at = world.towers.findIndex(tower => tower.id === id)
    if (at >= 0) world.towers.splice(at, 1)
    arrangeTowers(world)
    return yes(undefined, '1')
  },
}
/** The cloud answers the bare list, or the bare tower. */
const bare =
  (handler: Handler): Handler =>
  async (...asked) => {
    // Waiting covers handlers that answer at once as well as those that return a promise.
    const answer = (await handler(...asked)) as { t?: any }
    // An answer without `t` gives undefined for all three and passes through unchanged.
    const { list, bCTower, lineList } = answer.t ?? {}
    // A page shrinks to its list, and the form of a tower to the tower with `lineList` as one more
    // field. Whatever else the answer carries beside `t` is kept.
    return { ...answer, t: list ?? (bCTower ? { ...bCTower, lineList } : answer.t) }
  }
/**
 * Locking a single tower stands outside `edits`, so the cloud has no such request.
 */
const towerEdits: Answers = {
  ...Object.fromEntries(Object.entries(edits).map(([name, handler]) => [`POST /appTowerModify/${name}`, handler])),
  'POST /appTowerModify/lockUnlockTowerById': ({ id, objType }, world) => {
    const tower = towerInLedger(world, id)
    return tower ? lockTowers([tower], objType) : no('杆塔不存在')
  },
}

// ---- drawings, and the records behind the statistics --------------------------------------------------------------

const drawings = ['基础施工图.pdf', '铁塔总图.pdf', '接地装置图.pdf']
// The names listed by `getTuZhiList` must be those registered here, or the list would name
// drawings that can't be opened. `onePagePdf` is declared below, so this too must run after
// loading.
extendWorld(({ uploads }) => {
  for (const name of drawings) uploads.set(`/file/${name}`, { type: 'application/pdf', content: onePagePdf })
})
/**
 * The smallest document that will do: a catalogue, a page tree and one blank A4 page, 595 by 842
 * points. All drawings share it.
 */
const onePagePdf = Buffer.from(
  '%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n' +
    '3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]>>endobj\ntrailer<</Root 1 0 R>>\n%%EOF',
)
/**
 * One note for each tower whose orders leave 7 when divided by 25: 7, 32, 57. The months follow
 * the index and start again after twelve, so index 12 is January once more.
 */
const notes = part(world =>
  world.towers
    .filter(tower => tower.orders % 25 === 7)
    .map((tower, index) => ({
      id: `note-${tower.id}`,
      lineId: tower.lineId,
      towerId: tower.id,
      towerName: tower.towerName,
      discoveryTime: `2026-${String((index % 12) + 1).padStart(2, '0')}-15`,
      qtRemarks: index % 2 ? '塔基周围有积水' : '线路通道内树木较高',
      qtSourceStr: '专业巡视',
    })),
)

const statistics: Answers = {
  'POST /towerTaiZhang/getTuZhiList': ({ pageNo, pageSize }) =>
    page(
      drawings.map(fileName => ({ filePath: fileName, fileName, createDate: '2019-05-20' })),
      pageNo,
      pageSize,
    ),
  'GET /dsjTzTj/getTztjYjzInfo': ({ officeId, officeName }, world) => ({
    list: teamList
      .filter(team => (!officeId || team.id === officeId) && team.name.includes(decoded(officeName)))
      .map(team => {
        // The figures are counted at each request, so they follow changes to lines and people.
        // Towers are added up from `line.towers`, the list that `arrangeTowers` maintains; the
        // last three figures are fixed.
        const lines = world.lines.filter(line => line.officeId === team.id)
        return {
          officeId: team.id,
          officeName: team.name,
          linecou: lines.length,
          towercou: lines.reduce((sum, line) => sum + line.towers.length, 0),
          usercou: world.people.filter(person => person.office.id === team.id).length,
          yzcou: 10,
          yzcentercou: 3,
          yzsmallcou: 5,
        }
      }),
  }),
  'GET /dsjTzTj/getTztjYjzInfoDetailByYjz': (asked, world) => {
    const { tjtype, jgid, id } = asked
    const officeName = (officeId: string) => teamList.find(team => team.id === officeId)?.name
    // An empty `jgid` takes the lines of each team.
    const lines = world.lines.filter(
      line => (!jgid || line.officeId === jgid) && line.name.includes(decoded(asked.lineName)),
    )
    // Functions and not lists, so that just the asked type is worked out.
    const rows: Record<string, () => object[]> = {
      1: () =>
        lines.map(line => ({
          id: line.id,
          lineName: line.name,
          voltageGradeStr: labelOf(world, 'VOLTAGE_GRADE', line.voltageGrade) ?? '',
          officeName: officeName(line.officeId),
        })),
      // Goes line by line, which gives each tower the team of its line; a tower has no team of its
      // own here.
      3: () =>
        lines.flatMap(line =>
          towersOf(world, line.id)
            .filter(tower => tower.towerNo.includes(asked.towerNo ?? ''))
            .map(tower => ({ ...tower, officeName: officeName(line.officeId) })),
        ),
      4: () =>
        world.people
          .filter(person => (!jgid || person.office.id === jgid) && person.empName.includes(decoded(asked.opusername)))
          .map(person => ({ ...person, officeName: person.office.name })),
      // The page expects the times under other names, so they are repeated on a copy of each
      // visit. `world.tower` still gives the name of a tower that was deleted.
      5: () =>
        patrolsOf(world, { officeId: jgid, towerId: id }).map(visit => ({
          ...visit,
          intimeStr: visit.intime,
          outtimeStr: visit.outtime,
          towerName: world.tower(visit.towerId)?.towerName,
          opusername: world.person(visit.userid)?.empName,
        })),
    }
    // An unknown type gives an empty page instead of an error.
    return page(rows[tjtype]?.() ?? [], asked.pageNo, asked.pageSize, '1')
  },
  'GET /dsjTzTj/getScribblingsByLineOrTower': (asked, world) => {
    const found = notes(world).filter(
      note =>
        fits(note, asked, 'towerId', 'lineId') &&
        within(note.discoveryTime, asked.beginDiscoveryTime, asked.endDiscoveryTime),
    )
    return page(found, asked.pageNo, asked.pageSize)
  },
}

/**
 * Crossing requests are joined in here, as the file that defines them exports no `answers`. If two
 * groups had the same path, the later one would win.
 */
export const answers: Answers = {
  ...lineLedger,
  ...towerLedger,
  ...pickers,
  ...towerEdits,
  ...statistics,
  ...crossing,
}
/**
 * The same handlers work on the same data as on the main server; just the path and the shape of
 * the answer differ.
 */
export const cloudAnswers: Answers = Object.fromEntries(
  Object.entries(edits).map(([name, handler]) => [`POST /base/app/${name}`, bare(handler)]),
)
