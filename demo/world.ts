import gcoord from 'gcoord'

/** The stand-in servers' world: one line office, its people, and its lines on a real stretch of country. */

export interface Person {
  id: string
  loginName: string
  empName: string
  empCode: string
  status: string
  mobileNumber: string
  companyId: string
  companyName: string
  company: { id: string; name: string }
  office: { id: string; name: string; shudihua: string }
  deptId: string
  deptName: string
  positionId: string
  positionName: string
  roleEname: string
  photo: string
  messageFlag: string
  userPosition: string
  roles: { enname: string; dataScope: string }[]
  password: string
}
export interface Line {
  id: string
  name: string
  /** Dictionary value of VOLTAGE_GRADE. */
  voltageGrade: string
  companyId: string
  officeId: string
  towers: Tower[]
}
export interface Tower {
  id: string
  towerName: string
  towerNo: string
  lineId: string
  lineName: string
  voltageGrade: string
  orders: number
  towerProp: string
  ttshFlag: string
  ttshIds: string
  companyId: string
  jdgps: string
  wdgps: string
  longitudeGps: string
  latitudeGps: string
  longitudeGb: string
  latitudeGb: string
  longitudeBaidu: string
  latitudeBaidu: string
}
export interface Menu {
  id: string
  name: string
  photo: string
  url: string
}
export interface World {
  /** The requests that no server knew; a test that leaves one here fails. */
  unanswered: string[]
  people: Person[]
  lines: Line[]
  towers: Tower[]
  dictionaries: Record<string, { label: string; value: string }[]>
  /** App settings by code. */
  settings: Record<string, { value?: string; remarks?: string | number }>
  /** Session tokens and whose they are. */
  sessions: Map<string, string>
  /** Files that came up, by their path under the static server. */
  uploads: Map<string, { type: string; content: Uint8Array }>
  person(id: string): Person | undefined
  tower(id: string): Tower | undefined
  /** The line of a tower. */
  lineOf(towerId: string): Line | undefined
  /** Metres from a tower to a GPS point. */
  metresTo(towerId: string, latitude: unknown, longitude: unknown): number
  newId(): string
}

const company = { id: 'c-jn', name: '泉城供电公司' }
const province = { id: 'c-sd', name: '岱东省电力公司' }
export const teams = {
  first: { id: 'o-1', name: '输电运维一班', shudihua: '1' },
  second: { id: 'o-2', name: '输电运维二班', shudihua: '1' },
  drone: { id: 'o-3', name: '无人机班', shudihua: '1' },
  repair: { id: 'o-4', name: '输电检修班', shudihua: '1' },
  section: { id: 'o-9', name: '输电运检室', shudihua: '1' },
}

const roles: [
  login: string,
  name: string,
  team: keyof typeof teams,
  post: string,
  positionId: string,
  role: string,
  scope: string,
][] = [
  ['liwei', '李伟', 'first', '巡视员', '16', 'xsy', '8'],
  ['wangfang', '王芳', 'first', '班长', '88', 'yjzzr', '5'],
  ['zhaolei', '赵磊', 'second', '看护员', '16', 'xsy', '8'],
  ['chenfei', '陈飞', 'drone', '无人机飞手', '16', 'wrjfs', '8'],
  ['zhouqiang', '周强', 'repair', '检修员', '16', 'jxy', '8'],
  ['sunhao', '孙浩', 'section', '运检专责', '8', 'yjzjsy', '4'],
  ['liuyang', '刘洋', 'section', '市公司领导', '8', 'yjzmanager', '3'],
  ['gaolin', '高琳', 'section', '省公司专责', '8', 'zrsh', '1'],
  ['wujun', '吴军', 'repair', '工作负责人', '88', 'jxy', '5'],
  ['malin', '马林', 'repair', '检修员', '16', 'jxy', '8'],
  ['hejing', '何静', 'section', '工作许可人', '8', 'jxy', '4'],
  ['xuming', '徐明', 'drone', '无人机班长', '88', 'wrjfs', '5'],
  ['tianjing', '田静', 'section', '仓库管理员', '8', 'ckadmin', '4'],
  ['yangfan', '杨帆', 'second', '验收员', '16', 'xsy', '8'],
]

function makePeople(): Person[] {
  return roles.map(([loginName, empName, team, positionName, positionId, role, dataScope], index) => {
    const at = loginName === 'gaolin' ? province : company
    return {
      id: `u-${loginName}`,
      loginName,
      empName,
      empCode: `E${1001 + index}`,
      status: '0',
      mobileNumber: `1380531${1001 + index}`,
      companyId: at.id,
      companyName: at.name,
      company: at,
      office: teams[team],
      deptId: teams[team].id,
      deptName: teams[team].name,
      positionId,
      positionName,
      roleEname: role,
      photo: '',
      messageFlag: '1',
      userPosition: '1',
      roles: [{ enname: role, dataScope }],
      password: '123456',
    }
  })
}

const routes: [id: string, name: string, grade: string, team: string, count: number, from: number[], to: number[]][] = [
  ['l-tq', '500kV泰泉I线', '500', 'o-1', 500, [117.12, 36.28], [117.02, 37.05]],
  ['l-qd', '220kV泉东线', '220', 'o-1', 120, [117.05, 36.66], [117.46, 36.72]],
  ['l-ds', '110kV东山线', '110', 'o-2', 60, [117.2, 36.6], [117.32, 36.5]],
]
const digits = (value: number) => value.toFixed(6)

/** Where the towers of each line stand, in the three systems of coordinates: the same in every world. */
const places = routes.map(([, , , , count, from, to]) =>
  Array.from({ length: count }, (_, index) => {
    const share = index / (count - 1)
    // lines swing around hills and villages
    const swing = Math.sin(share * 19) * 0.006 + Math.sin(share * 53) * 0.002
    const gps: [number, number] = [
      from[0] + (to[0] - from[0]) * share + swing,
      from[1] + (to[1] - from[1]) * share + swing / 2,
    ]
    const systems = [gcoord.GCJ02, gcoord.BD09].map(system => gcoord.transform(gps, gcoord.WGS84, system))
    return [gps, ...systems].map(place => place.map(digits))
  }),
)

function makeLine([id, name, voltageGrade, officeId]: (typeof routes)[number], line: number): Line {
  const towers = places[line].map(([gps, gb, baidu], index): Tower => {
    const towerNo = String(index + 1).padStart(3, '0')
    return {
      id: `${id}-${towerNo}`,
      towerName: `${name}${towerNo}号杆塔`,
      towerNo,
      lineId: id,
      lineName: name,
      voltageGrade,
      orders: index + 1,
      towerProp: index % 7 === 3 ? '2' : '1',
      ttshFlag: '0',
      ttshIds: '',
      companyId: company.id,
      jdgps: gps[0],
      wdgps: gps[1],
      longitudeGps: gps[0],
      latitudeGps: gps[1],
      longitudeGb: gb[0],
      latitudeGb: gb[1],
      longitudeBaidu: baidu[0],
      latitudeBaidu: baidu[1],
    }
  })
  return { id, name, voltageGrade, companyId: company.id, officeId, towers }
}

/** Items of a dictionary, each written "value:label". */
export const dict = (...items: string[]) =>
  items.map(item => {
    const [value, label] = item.split(':')
    return { value, label }
  })
export const labelOf = (world: World, type: string, value?: string) =>
  world.dictionaries[type].find(item => item.value === value)?.label

export function metres(lat1: number, lng1: number, lat2: number, lng2: number) {
  const rad = Math.PI / 180
  const x = (lng2 - lng1) * rad * Math.cos(((lat1 + lat2) / 2) * rad)
  return Math.hypot(x, (lat2 - lat1) * rad) * 6371008
}

const growers: ((world: World) => void)[] = []
/** Lets a feature add to every new world: dictionaries, settings, roles of people. */
export const extendWorld = (grow: (world: World) => void) => void growers.push(grow)

export function makeWorld(): World {
  const people = makePeople()
  const lines = routes.map(makeLine)
  const towers = lines.flatMap(line => line.towers)
  const byId = new Map(towers.map(tower => [tower.id, tower]))
  let last = 0
  const world: World = {
    unanswered: [],
    people,
    lines,
    towers,
    dictionaries: {
      VOLTAGE_GRADE: dict('500:500kV', '220:220kV', '110:110kV', '35:35kV'),
      yes_no: dict('1:是', '0:否'),
    },
    settings: {
      XUNSHI_MODEL_ALL: { value: '4' },
      app_index_page: { value: 'index' },
      APP_QiangZhiGenXin: { value: '0' },
      can_yjqd_flag: { value: '1' },
      qiantui_show_ptr: { value: '1' },
    },
    sessions: new Map(),
    uploads: new Map(),
    person: id => people.find(person => person.id === id),
    // towers can be added while the world runs. One that stood there from the start is found also when it is deleted:
    // records still name it
    tower: id => byId.get(id) ?? towers.find(tower => tower.id === id),
    lineOf: towerId => lines.find(line => line.id === world.tower(towerId)?.lineId),
    metresTo(towerId, latitude, longitude) {
      const tower = world.tower(towerId)
      // a tower that was applied for may have no place yet
      return tower?.wdgps
        ? metres(Number(tower.wdgps), Number(tower.jdgps), Number(latitude), Number(longitude))
        : Infinity
    },
    newId: () => `n-${Date.now().toString(36)}-${++last}`,
  }
  for (const grow of growers) grow(world)
  return world
}

/**
 * A feature's own part of the world, made when it is first asked for:
 *
 *     const visits = part(world => [] as Visit[])      // visits(world).push(...)
 */
export function part<T>(make: (world: World) => T) {
  const made = new WeakMap<World, T>()
  function partOf(world: World): T {
    const askedBefore = ++asked
    if (!made.has(world)) {
      made.set(world, make(world))
      own.readsOthers ||= asked > askedBefore
    }
    return made.get(world)!
  }
  const own: Part = { made, partOf }
  parts.push(own)
  return partOf
}
interface Part {
  made: WeakMap<World, unknown>
  partOf: (world: World) => unknown
  /** Its `make` asks for other parts; known once that has run. */
  readsOthers?: boolean
}
const parts: Part[] = []
/** How often any part was asked for. */
let asked = 0

// What follows serves tests that compare what the servers hold.

/** The towers, and what each feature has in its part of a world. */
export const storedIn = (world: World) => [world.towers, ...parts.map(({ partOf }) => partOf(world))]
/** The same, with nothing in place of a part that nobody has asked for: it is as it began. */
export const touchedIn = (world: World) => [world.towers, ...parts.map(({ made }) => made.get(world))]
/** Makes the parts that read others: made later, they would begin with what has been stored in those by then. */
export function beginIn(world: World) {
  for (const { readsOthers = true, partOf } of parts) if (readsOthers) partOf(world)
}
