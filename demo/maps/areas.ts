/*
 * Serves special areas around towers, the figures to be recorded in each type of area, and the
 * records people send of them. Areas and records are kept as small rows with ids in two lists per
 * world; names of towers, lines, teams and people are looked up when an answer is built. Saving
 * puts new rows at the front of these lists, where later queries find them. An area must therefore
 * have a known type and tower before it is stored, as the lookups rely on both.
 */
import { type Answers, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { pictureTypes } from '../session/uploads'
import { dict, extendWorld, part, teams, type World } from '../world'

addMenus('地图', 850, ['特殊区域管控', 'bascTowerAreaConfigList'], ['多塔区域上报', 'basCTowerAreaForm'])
addMenus('地图', 890, ['三维地图', 'GlobeMapIndex'])

/**
 * `more` is spread last, so it can override the default `ispic` of '0', as `photo` does with '1'.
 */
const kpi = (kpiCode: string, kpiName: string, more: { kpiUnit?: string; kpiDict?: string; ispic?: string } = {}) => ({
  id: `kpi-${kpiCode}`,
  kpiCode,
  kpiName,
  ispic: '0',
  ...more,
})
const photo = kpi('photo', '现场照片', { ispic: '1' })
/**
 * The `area` code is the key that `typeOf` searches, and each `kpiCode` is the key under which a
 * record keeps its value. Changing either one cuts stored areas or records off from their type.
 */
export const areaTypes = [
  {
    area: 'tree',
    areaName: '树竹区',
    showType: '1',
    kpis: [
      kpi('height', '最高树高', { kpiUnit: '米' }),
      kpi('gap', '距导线距离', { kpiUnit: '米' }),
      kpi('growth', '生长速度', { kpiDict: 'AREA_GROWTH' }),
      photo,
    ],
  },
  {
    area: 'works',
    areaName: '外破施工区',
    showType: '3',
    kpis: [kpi('machines', '机械数量', { kpiUnit: '台' }), kpi('guarded', '有人看护', { kpiDict: 'yes_no' }), photo],
  },
  { area: 'ice', areaName: '重冰区', showType: '4', kpis: [kpi('thickness', '覆冰厚度', { kpiUnit: '毫米' }), photo] },
]
const typeOf = (code: string) => areaTypes.find(type => type.area === code)
const listed = ({ area, areaName, showType }: (typeof areaTypes)[number], origin: string) => ({
  area,
  areaName,
  showType,
  icon: `${origin}/static/menu/${area}.svg?${encodeURIComponent(`${areaName}通道`)}`,
})

// Merges these dictionaries into the ones the world already has; a key that exists there is
// replaced.
extendWorld(world => {
  Object.assign(world.dictionaries, {
    AREA_STATUS: dict('1:管控中', '2:已解除'),
    AREA_GROWTH: dict('1:快', '2:一般', '3:慢'),
    POSITION_TYPE: dict('1:当前位置', '2:杆塔位置'),
    WIREWAY_ARRAY: dict('1:水平排列', '2:垂直排列', '3:三角排列'),
    LINE_TREND: dict('1:东西', '2:南北'),
  })
})

interface Area {
  id: string
  area: string
  towerId: string
  deptId: string
  companyId: string
  /** All that its form has sent. */
  sent?: Record<string, string>
}
/**
 * Splits the twenty seeded areas by index: 0 to 13 are 'tree', 14 to 17 are 'works', 18 and 19 are
 * 'ice'.
 */
function firstType(index: number) {
  if (index < 14) return 'tree'
  return index < 18 ? 'works' : 'ice'
}
/**
 * Takes the fifth to the twenty-fourth tower of the second line, one area each. `area-1` is thus a
 * 'tree' area, which the seeded records below depend on for their height, gap and growth values.
 */
export const areas = part(world =>
  world.lines[1].towers.slice(4, 24).map(({ id, companyId }, index): Area => ({
    id: `area-${index + 1}`,
    area: firstType(index),
    towerId: id,
    deptId: 'o-1',
    companyId,
  })),
)

interface AreaRecord {
  id: string
  areaId: string
  userId: string
  at: number
  alarm: string
  remarks: string
  /**
   * Keyed by `kpiCode`. A code without a value is left out of the answer by `recordOf`.
   */
  values: Record<string, string>
}
/**
 * Three records, one to three weeks old and newest first, the same order that `unshift` keeps for
 * new ones. The figures follow the weeks: one week ago the height is 13 and the gap 5, three weeks
 * ago they are 11 and 7.
 */
export const areaRecords = part((): AreaRecord[] =>
  [1, 2, 3].map(weeks => ({
    id: `area-1-record-${weeks}`,
    areaId: 'area-1',
    userId: 'u-liwei',
    at: Date.now() - weeks * 7 * 86_400_000,
    alarm: weeks === 1 ? '1' : '0',
    remarks: weeks === 1 ? '毛竹长势较快，已联系林户' : '',
    values: { height: String(14 - weeks), gap: String(4 + weeks), growth: '1' },
  })),
)

pictureTypes.areaKpi = (path, { kpiId }, _world, { origin }) => (kpiId ? `${origin}/static${path}` : '上传失败')

/** Texts come encoded once more than usual, and with "~" for "#". */
const decoded = (text = '') => decodeURI(text).replaceAll('~', '#')
/**
 * `names` is a list separated by spaces. An empty text counts as lacking just like an absent one,
 * while the text '0' counts as given.
 */
const lacks = (params: Record<string, string>, names: string) => names.split(' ').some(name => !params[name])

function described(world: World, { id, area, towerId, deptId }: Area) {
  // The tower and the type are asserted, so an area with an unknown `towerId` or `area` makes this
  // throw. An unknown `deptId` only leaves `deptName` undefined.
  const { towerName, lineId, lineName } = world.tower(towerId)!
  const deptName = Object.values(teams).find(team => team.id === deptId)?.name
  return { id, area, areaName: typeOf(area)!.areaName, towerId, towerName, lineId, lineName, deptName }
}
function recordOf(world: World, { id, areaId, userId, at, alarm, remarks, values }: AreaRecord) {
  const { area, areaName, lineName, towerName } = described(
    world,
    areas(world).find(one => one.id === areaId)!,
  )
  const { empName: userName, deptName } = world.person(userId)!
  // Goes through the figures of the type rather than the stored values, so the order is that of
  // `kpis` and a stored code the type doesn't have is ignored. The seeded records have no 'photo'
  // value and so give three stats, not four.
  const stats = typeOf(area)!.kpis.flatMap(({ id: _, ...one }) =>
    values[one.kpiCode] ? { ...one, kpiValue: values[one.kpiCode] } : [],
  )
  return { id, areaName, lineName, towerName, userName, deptName, recordDate: at, alarm, remarks, stats }
}
/** Adds an area at each of the towers. */
function addAreas(world: World, sent: Record<string, string>, towerIds: string[]) {
  const { area, deptId, companyId } = sent
  // Checks the type and all towers before anything is stored: one tower that is unknown or on
  // another line refuses the whole request.
  if (!typeOf(area) || !towerIds.every(id => world.tower(id)?.lineId === sent.lineId)) return no('保存失败')
  // Each new area keeps a reference to the same `sent` object, so changing it through one area
  // would change it for all areas of that request.
  areas(world).unshift(...towerIds.map(towerId => ({ id: world.newId(), area, towerId, deptId, companyId, sent })))
  return yes('保存成功')
}

export const answers: Answers = {
  'GET /bascTowerArea/getAllTowerAreaConfigs': (_params, _world, { origin }) =>
    yes(areaTypes.map(type => listed(type, origin))),
  'GET /bascTowerArea/getTowerAreaConfigs': (_params, _world, { origin }) =>
    yes(areaTypes.map(type => listed(type, origin))),
  'POST /bascTowerArea/getAreasByArea'({ area, companyId, towerName = '', pageNo, pageSize }, world) {
    const rows = areas(world)
      .filter(one => one.area === area && one.companyId === companyId)
      .map(one => described(world, one))
    // The name filter runs on described rows because a stored area has only the tower's id.
    // Without a `towerName` the search text is empty and matches every row.
    return page(
      rows.filter(row => row.towerName.includes(decodeURI(towerName))),
      pageNo,
      pageSize,
    )
  },
  'POST /bascTowerArea/saveBasCTowerAreaNew'(params, world) {
    // An unknown tower gives NaN here, which `ends.some(isNaN)` turns into a refusal below.
    const ends = [params.towerId, params.endTowerId].map(id => world.tower(id)?.orders ?? NaN)
    // Coordinates are required only when `showType` is '3' and `positionType` is '1'.
    const noCentre = params.showType === '3' && params.positionType === '1' && lacks(params, 'lng lat')
    if (lacks(params, 'status companyId opuserId optimeStr') || ends.some(isNaN) || noCentre) return no('保存失败')
    // The two ends may come in either order: with orders 9 and 5, the towers 5 to 9 of the line
    // are taken, both ends included.
    const between = world.towers.filter(
      ({ lineId, orders }) => lineId === params.lineId && orders >= Math.min(...ends) && orders <= Math.max(...ends),
    )
    return addAreas(
      world,
      params,
      between.map(tower => tower.id),
    )
  },
  'POST /bascTowerArea/saveBasCTowerAreas': (params, world) =>
    lacks(params, 'towerIds status companyId deptId')
      ? no('保存失败')
      : addAreas(world, params, params.towerIds.split(',')),

  'POST /bascTowerArea/getBaseAreaData'({ id }, world) {
    const area = areas(world).find(one => one.id === id)
    return area ? yes({ ...described(world, area), kpis: typeOf(area.area)!.kpis }) : no('区域不存在')
  },
  'POST /bascTowerArea/getRecordsByAreaId'({ areaId, pageNo, pageSize }, world) {
    const rows = areaRecords(world)
      .filter(record => record.areaId === areaId)
      .map(record => recordOf(world, record))
      .map(({ id, towerName, userName, deptName, recordDate }) => ({ id, towerName, userName, deptName, recordDate }))
    return page(rows, pageNo, pageSize)
  },
  'POST /bascTowerArea/getRecordByRecordId'({ id }, world) {
    const record = areaRecords(world).find(one => one.id === id)
    return record ? yes(recordOf(world, record)) : no('记录不存在')
  },
  'POST /bascTowerArea/addbasCTowerAreaRecord'(params, world) {
    const { areaId, userId, alarm } = params
    if (lacks(params, 'userId alarm kpisStr') || !areas(world).some(area => area.id === areaId)) return no('上传失败')
    const pairs = decoded(params.kpisStr).split('@_a').slice(0, -1)
    const values = Object.fromEntries(pairs.map(pair => pair.split('a_@')))
    const remarks = decoded(params.remarks)
    areaRecords(world).unshift({ id: world.newId(), areaId, userId, at: Date.now(), alarm, remarks, values })
    return yes('上传成功')
  },
}
