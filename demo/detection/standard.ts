/*
 * Drives the standard detections from one table, `standardKinds`: each row gives a kind its name,
 * required members, sort orders, verdict and sample values. While the module loads, the rows fill
 * `kindNames`, add the menus, register the first records and become answers through `family`. A
 * save is checked, completed with place and verdict by `stored`, and kept in the shared detection
 * store. A list goes the other way through `matching`, is sorted and then paged, by detail rows
 * for salt density. Where a kind needs more than its row, the code is asked for by name.
 */
import type { StandardCode } from '@/domain/detection/standardKinds'
import type { Key, StandardRecord } from '@/modules/detection/standard/records'
import { type Answers, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { dict, extendWorld, labelOf, type Person, type World } from '../world'
import { inLibrary } from './problems'
import { daysAgo, detectionsOf, dropDetection, inDays, keepDetection, kindNames, seedDetections } from './store'

extendWorld(({ dictionaries }) => {
  Object.assign(dictionaries, {
    IFHG: dict('01:合格', '02:不合格'),
    GC_RESULT: dict('01:安全', '02:可控', '03:危险'),
    OLVU_ISNORMAL: dict('02:否', '01:是'),
    ISNOMAL: dict('02:无异常', '01:有异常'),
    OLVU_PHASE: dict('01:A相', '02:B相', '03:C相'),
    IS_GOOD: dict('01:良好', '02:劣化'),
    DETEC_SIDE: dict('01:上表面', '02:下表面', '03:整片'),
    TEST_METHOD: dict('01:喷水分级法', '02:静态接触角法'),
    ZSX_RESULT: dict(...[1, 2, 3, 4, 5, 6, 7].map(level => `0${level}:HC${level}`)),
    RUN_SUGGESTION: dict('01:继续运行', '02:继续运行、须跟踪检测', '03:退出运行'),
  })
})

export interface Counting {
  key: string
  /**
   * From the name of a figure to the value it counts: with key `result`, wxsl counts the records
   * whose result is "03".
   */
  counts: Record<string, string>
}
interface Kind {
  name: string
  /**
   * Part of both the paths and the menu's page: "Cjgc" makes /olvuDetectionCjgc/list and
   * olvuDetectionCjgcList.
   */
  family: string
  /** What a save must bring, beside the tower and the date. */
  required: Key[]
  /** The values of `orderBy` that it accepts: newest first, by line and tower. */
  orders: string[]
  /**
   * Gets the record as it was sent, before the place is filled in, so it must not depend on tower
   * or line names.
   */
  failed(record: StandardRecord): boolean
  /** The member that the statistics count by, and the value of each of their counts, where it is not `ifhg`. */
  counting?: Counting
  /** The values of a record of the first day. */
  values(bad: boolean): StandardRecord
}
/**
 * The position counts, here and in `named`: the list answer sorts by line and tower for the second
 * value and leaves the store's order for the first.
 */
const numbered = ['0', '1']
const named = ['detectDateDesc', 'lineTower']
const unqualified = (record: StandardRecord) => record.ifhg === '02'
const ifhg = (bad: boolean) => (bad ? { ifhg: '02', ifhgStr: '不合格' } : { ifhg: '01', ifhgStr: '合格' })
/**
 * A bad record has its fault at the second item alone, so a list needs two items or more. For
 * `climbed` that gives gtIsnomal "01", gtIsnomalStr "是" and gtRemarks "螺栓松动;", and "02" for the
 * others. `yesNo` holds the label of "01" first.
 */
const flags = (items: string[], bad: boolean, yesNo: string[], remark: string) =>
  Object.fromEntries(
    items.flatMap((item, at) => [
      [`${item}Isnomal`, bad && at === 1 ? '01' : '02'],
      [`${item}IsnomalStr`, yesNo[bad && at === 1 ? 0 : 1]],
      [`${item}Remarks`, bad && at === 1 ? `${remark};` : ''],
    ]),
  )
const climbed = ['jdzz', 'gt', 'dxhd', 'dgj', 'ffss']
const walked = ['jyz', 'jj', 'ddx', 'qt']
/**
 * Makes the same member names as `flags`, so what a save requires and what the first records hold
 * stay in step.
 */
const flagKeys = (items: string[]) => items.map(item => `${item}Isnomal` as Key)

/**
 * The order of the rows matters too: it is the order of the menus, and a row's index shifts the
 * towers and days of its first records.
 */
export const standardKinds: Record<StandardCode, Kind> = {
  CJGC: {
    name: '沉降观测',
    family: 'Cjgc',
    required: ['managerId', 'result'],
    orders: numbered,
    // "02", controllable, counts as failed as well as "03".
    failed: record => record.result !== '01',
    counting: { key: 'result', counts: { aqsl: '01', kksl: '02', wxsl: '03' } },
    values: bad => ({
      result: bad ? '03' : '01',
      resultStr: bad ? '危险' : '安全',
      settleA: bad ? '46.5' : '2.1',
      settleB: '1.8',
    }),
  },
  DTJC: {
    name: '登塔检测',
    family: 'Dtjc',
    required: ['managerId', 'ifhg', ...flagKeys(climbed)],
    orders: numbered,
    failed: unqualified,
    values: bad => ({ ...ifhg(bad), ...flags(climbed, bad, ['是', '否'], '螺栓松动') }),
  },
  JCJLMJKWJC: {
    name: '开挖检测',
    family: 'Kwjc',
    required: ['managerId', 'ifhg'],
    orders: numbered,
    failed: unqualified,
    values: bad => ({ ...ifhg(bad), depth: '0.8', diameter: bad ? '7.2' : '11.8' }),
  },
  LZJC: {
    name: '零值检测',
    family: 'Lzjc',
    required: ['managerId', 'phase', 'jyzNum', 'ifhg'],
    orders: named,
    failed: unqualified,
    values: bad => ({ ...ifhg(bad), phase: '02', phaseStr: 'B相', jyzNum: '1' }),
  },
  YHMDJC: {
    name: '盐密检测',
    family: 'Ymjc',
    required: ['managerId', 'distance', 'startDate', 'details'],
    orders: named,
    // Salt density has no verdict, so none of its first records becomes a problem, and `values`
    // has no bad variant.
    failed: () => false,
    counting: { key: 'result', counts: { zsl: '' } },
    // Cut to seven characters, which leaves year and month.
    values: () => ({
      distance: '43.3',
      startDate: daysAgo(500).slice(0, 7),
      details: ['上表面', '下表面'].map((detecSideStr, at) => ({
        jyzType: 'U160BP/155',
        detecSide: `0${at + 1}`,
        detecSideStr,
        esdd: `0.0${at + 4}`,
      })),
    }),
  },
  ZSXJC: {
    name: '憎水性检测',
    family: 'Zsxjc',
    required: ['whdj', 'xb', 'jcwz', 'wgjc', 'csff', 'result', 'yxjy', 'userName'],
    orders: named,
    // The advice decides, not the HC level: "02", go on but keep watching, already counts as
    // failed.
    failed: record => record.yxjy !== '01',
    counting: { key: 'yxjy', counts: { jxyxsl: '01', gzyxsl: '02', tcyxsl: '03' } },
    values: bad => ({
      whdj: 'd级',
      xb: '01',
      xbStr: 'A相',
      jcwz: '高压端',
      wgjc: bad ? '伞裙粉化' : '完好',
      csff: '01',
      csffStr: '喷水分级法',
      userName: '李伟',
      ...(bad ? { result: '06', resultStr: 'HC6' } : { result: '02', resultStr: 'HC2' }),
      ...(bad ? { yxjy: '03', yxjyStr: '退出运行' } : { yxjy: '01', yxjyStr: '继续运行' }),
    }),
  },
  ZXJC: {
    name: '走线检测',
    family: 'Zxjc',
    required: ['endTowerId', 'managerId', 'ifhg', ...flagKeys(walked)],
    orders: named,
    failed: unqualified,
    values: bad => ({ ...ifhg(bad), ...flags(walked, bad, ['有异常', '无异常'], '防振锤移位'), phase: '01' }),
  },
}
/**
 * Object.entries gives its keys as plain strings; the cast restores the codes.
 */
const rows = Object.entries(standardKinds) as [StandardCode, Kind][]
for (const [code, { name }] of rows) kindNames[code] = name
addMenus('检测', 1020, ...rows.map(([, { name, family }]): [string, string] => [name, `olvuDetection${family}List`]))

/**
 * DTJC alone nests its office in an object; `stored` reads both shapes.
 */
const stationOf = (code: StandardCode, id: string) => (code === 'DTJC' ? { office: { id } } : { officeId: id })
/** The server names the place itself. */
function stored(world: World, code: StandardCode, user: Person, sent: StandardRecord & { id: string }) {
  // The tower must exist, which the save checks before it comes here. Its names replace those that
  // were sent, so record and tower can't disagree.
  const { id: towerId, towerNo, lineId, lineName, voltageGrade } = world.tower(sent.towerId!)!
  const voltageGradeStr = labelOf(world, 'VOLTAGE_GRADE', voltageGrade)
  const record = { ...sent, towerNo, lineId, lineName, voltageGrade, voltageGradeStr }
  // The flat id goes first, then the nested one, then the user's own office. `??` moves on for
  // null and undefined alone.
  const officeId = sent.officeId ?? sent.office?.id ?? user.office.id
  const day = sent.detectDate!.slice(0, 10)
  const failed = standardKinds[code].failed(sent)
  // The user is the one who saves, also when an existing record is changed.
  return { id: sent.id, code, towerId, userId: user.id, officeId, day, failed, record }
}
// Eleven records for each kind, six days apart. Those with `at` 1 and 6 are bad, since at % 5 is 1
// there.
seedDetections(world =>
  rows.flatMap(([code, kind], k) =>
    Array.from({ length: 11 }, (_, at) => {
      const line = world.lines[at % 3]
      // Kind and record shift the start: the last kind's last record begins at 8 + 6 + 30 = 44
      // and, as a walk along the line, ends at 45, so the second line needs at least 46 towers.
      const [tower, end] = line.towers.slice(8 + k + at * 3)
      // Each of the first three lines must have somebody in its office, or there is no user to
      // take.
      const user = world.people.find(person => person.office.id === line.officeId)!
      // Goes through `stored` as a save does, so first and saved records have the same shape and
      // verdict. ZSXJC names its tester as userName and therefore gets no manager.
      return stored(world, code, user, {
        id: `jc-${code}-${at}`,
        towerId: tower.id,
        detectDate: daysAgo(2 + k + at * 6),
        ...stationOf(code, line.officeId),
        ...(code !== 'ZSXJC' && { managerId: user.id, managerName: user.empName }),
        ...(code === 'ZXJC' && { endTowerId: end.id, endTowerNo: end.towerNo }),
        ...kind.values(at % 5 === 1),
      })
    }),
  ),
)

function matching(world: World, code: StandardCode, asked: Record<string, string>) {
  // Kept whole because `isNew` compares with all of a tower's records, not just the matching ones:
  // a tower whose newest record passed does not show an older failed one. Several records of the
  // same latest day all stay.
  const all = detectionsOf<StandardRecord>(world, code)
  const hasAskedValues = (record: StandardRecord) =>
    (['voltageGrade', 'result', 'ifhg', 'yxjy', 'phase'] as const).every(
      key => !asked[key] || record[key] === asked[key],
    )
  // Filtering and mapping make a new array, so the caller may sort it in place without disturbing
  // the store.
  return all
    .filter(
      ({ record, day, officeId, towerId }) =>
        hasAskedValues(record) &&
        (!asked.officeId || officeId === asked.officeId) &&
        record.lineName!.includes(decodeURI(asked.lineName ?? '')) &&
        record.towerNo!.includes(unescape(asked.towerNo ?? '')) &&
        inDays(day, asked.beginDetectDate, asked.endDetectDate) &&
        // "1" asks for the records of each tower's latest day of detection alone
        (asked.isNew !== '1' || !all.some(other => other.towerId === towerId && other.day > day)),
    )
    .map(one => one.record)
}
/** Salt density is paged by detail rows; a record comes with those of its rows that lie on the page. */
function detailPage(records: StandardRecord[], { pageNo, pageSize }: Record<string, string>) {
  // Each detail row is paired with its record before paging, and `count` counts rows. Two records
  // of two rows at page size 3 give a first page with both records, the second cut to one row, and
  // a second page with the row left over.
  const details = records.flatMap(record => record.details!.map(detail => ({ record, detail })))
  const { list, count } = page(details, pageNo, pageSize).t
  // Compares the record objects themselves, so the pairs must carry the same object and not
  // copies.
  const detailsOf = (record: StandardRecord) => list.filter(one => one.record === record).map(one => one.detail)
  return yes({
    count,
    list: [...new Set(list.map(one => one.record))].map(record => ({ ...record, details: detailsOf(record) })),
  })
}

function family([code, kind]: (typeof rows)[number]): Answers {
  const path = `POST /olvuDetection${kind.family}`
  const find = (world: World, id?: string) => detectionsOf<StandardRecord>(world, code).find(one => one.id === id)
  // Used for the list's flag and again by the delete answer, so both follow one rule.
  const looksAfterLines = (world: World, user: Person) => world.lines.some(line => line.officeId === user.office.id)
  return {
    [`${path}/list`](asked, world, { user }) {
      // A missing order is refused too; there is no default.
      if (!kind.orders.includes(asked.orderBy)) return no('排序方式错误')
      const found = matching(world, code, asked)
      const place = (record: StandardRecord) => `${record.lineName} ${record.towerNo}`
      if (asked.orderBy === kind.orders[1]) found.sort((a, b) => place(a).localeCompare(place(b)))
      const paged = code === 'YHMDJC' ? detailPage(found, asked) : page(found, asked.pageNo, asked.pageSize)
      return { ...paged, flag: looksAfterLines(world, user!) ? '1' : '0' }
    },
    [`${path}/form`]({ id }, world, { user }) {
      // Without an id the form is a new one and gets the user's office, in the shape that this
      // kind uses.
      if (!id) return yes(stationOf(code, user!.office.id))
      return find(world, id) ? yes(find(world, id)!.record) : no('该记录不存在或已被删除')
    },
    [`${path}/save`](_, world, { json, user }) {
      const sent: StandardRecord = json ?? {}
      const required: Key[] = ['voltageGrade', 'lineId', 'towerId', 'detectDate', ...kind.required]
      // String() lets a number 0 pass but turns an empty array into an empty text, so salt density
      // without detail rows is refused. The tower is checked here because `stored` relies on it.
      if (required.some(key => !String(sent[key] ?? '')) || !world.tower(sent.towerId!)) return no('缺少必填项')
      // An id that was sent must belong to this kind, or the save would make a record under an id
      // of the page's choosing.
      if (sent.id && !find(world, sent.id)) return no('该记录不存在或已被删除')
      const id = sent.id || world.newId()
      keepDetection(world, stored(world, code, user!, { ...sent, id }))
      return { ...yes(id), params: inLibrary(world, id) }
    },
    [`${path}/deleteApply`]({ id }, world, { user }) {
      if (!looksAfterLines(world, user!)) return no('只有设备主人可以删除')
      // `find` looks within this kind alone, so the id of another kind's record is refused before
      // the shared store is touched.
      return find(world, id) && dropDetection(world, id) ? yes() : no('该记录不存在或已被删除')
    },
  }
}

/**
 * Ready remarks by the sbType that is asked for; an unlisted type gets an empty list.
 */
const remarks: Record<string, string[]> = {
  '01': ['塔材锈蚀', '螺栓松动', '塔材缺失'],
  '02': ['防振锤移位', '销钉缺失', '间隔棒松脱'],
  '03': ['导线断股', '导线有异物', '地线锈蚀'],
  '04': ['接地引下线锈蚀', '接地体外露'],
  '05': ['绝缘子自爆', '伞裙破损', '表面积污严重'],
  '06': ['横担变形', '有鸟巢'],
  '07': ['线夹锈蚀', '光缆接续盒松动'],
  '08': ['杆号牌缺失', '防鸟刺损坏'],
  '09': ['通道内有超高树木', '附近有施工'],
}
export const answers: Answers = {
  ...Object.assign({}, ...rows.map(family)),
  'POST /olvuDetectionZxjc/remarkData': ({ sbType }) => (remarks[sbType] ?? []).map(name => ({ name })),
  'POST /olvuDetectionYmjc/getMrValue'({ towerId }, world) {
    // Takes the first match in the order that the store gives.
    const last = detectionsOf<StandardRecord>(world, 'YHMDJC').find(one => one.towerId === towerId)
    // The month of that detection is the start of the next period; a tower without one starts a
    // year back.
    return {
      distance: world.tower(towerId)?.lineId === 'l-ds' ? 0 : 43.3,
      startDate: (last?.day ?? daysAgo(365)).slice(0, 7),
    }
  },
  // nobody has entered the insulators of the oldest line
  'POST /olvuDetectionYmjc/jyzXhTreeData': ({ towerId }, world) =>
    !world.tower(towerId) || world.tower(towerId)!.lineId === 'l-ds'
      ? []
      : ['U160BP/155', 'FXBW-220/120'].map((name, at) => ({ id: `jyz-${at}`, name })),
}
