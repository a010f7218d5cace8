/*
 * Answers the requests about places where a line crosses a road, a railway or water, and about the
 * checks made there. Points, checks and photos are three arrays kept per world and changed in
 * place. A saved point goes to the front of the points; a check names it in `towerInfoId`, and
 * `checkOf` copies the point's name, line and towers into the check. Photos are joined to a check
 * by its id when the details are asked for. So a point has to exist before a check of it can be
 * saved, while a photo does not have to wait for its check.
 */
import type { CrossingCheck, CrossingPoint, Standard } from '@/modules/detectionmanagement/crossings/requests'
import { type Answers, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { now } from '../patrol/patrol'
import { pictureTypes } from '../session/uploads'
import { dict, extendWorld, part, type Person, type World } from '../world'

addMenus('检测', 1070, ['交跨排查', 'acrossCheck'])
addMenus('检测管理', 1070, ['交跨排查记录', 'acrossCheckRecord'])
extendWorld(({ dictionaries }) => {
  // These codes are also the keys of `standards` and the `type` of a point, so the three have to
  // change together.
  dictionaries.span_type = dict('1:铁路', '2:公路', '3:河流鱼塘', '4:建筑物', '9:其他')
  dictionaries.urgency_degree = dict('1:一般', '2:重要', '3:紧急')
})

/**
 * `fishingLogo` is '0' unless given; here the fish pond has '1'. A new point takes it over from
 * the standard it was saved with.
 */
const standard = (id: string, name: string, verticalDistance: number, horizontalDistance: number, fishingLogo = '0') =>
  ({ id, name, voltageGrade: '220kV', verticalDistance, horizontalDistance, fishingLogo }) satisfies Standard
/**
 * Type 9 has no entry, so getTowerInfoTByType answers an empty list for it, as for an unknown
 * type.
 */
const standards: Record<string, Standard[]> = {
  1: [standard('s-1', '电气化铁路', 12.5, 30), standard('s-2', '标准轨铁路', 8.5, 30)],
  2: [standard('s-3', '高速公路', 8, 8)],
  3: [standard('s-4', '鱼塘', 6.5, 10, '1'), standard('s-5', '通航河流', 7, 10)],
  4: [standard('s-6', '房屋', 0, 5)],
}

type Point = CrossingPoint & { towerId: string }
/**
 * `towerId` holds both towers of the span in one string: the first point gets "l-qd-011,l-qd-012".
 * `checkOf` splits it at the comma, and saveBasCTowerInfo demands the same form.
 */
const points = part((): Point[] =>
  [
    ['ap-1', '011', '012', '2', '泉东高速'],
    ['ap-2', '034', '035', '3', '王庄鱼塘'],
    ['ap-3', '058', '059', '1', '岱泉铁路'],
  ].map(([id, from, to, type, spanName]) => ({
    id,
    name: `220kV泉东线(#${from}-#${to})跨${spanName}`,
    type,
    spanName,
    kydQz: `#${from}-#${to}`,
    lineId: 'l-qd',
    voltageGrade: '220',
    towerId: `l-qd-${from},l-qd-${to}`,
  })),
)

type Check = CrossingCheck & { checkUser: string; deptId: string; lineId?: string; checkDate: string }
/** The server adds who has checked, when, and where the point lies. */
function checkOf(world: World, sent: CrossingCheck, point: Point, user: Person): Check {
  // An id that no tower has is dropped instead of leaving a gap. With one tower found `towerNo` is
  // that number alone, with none it is empty and `lineName` is undefined.
  const towers = point.towerId.split(',').flatMap(id => world.tower(id) ?? [])
  const where = { acrossPointName: point.name, lineId: point.lineId, lineName: towers[0]?.lineName }
  const who = { checkUser: user.id, checkUserName: user.empName, deptId: user.deptId, deptName: user.deptName }
  // What was sent is spread first, so a client can't set the checker, the station or the point's
  // name and line: the later members replace them.
  return { ...sent, ...where, ...who, towerNo: towers.map(tower => tower.towerNo).join('-'), checkDate: now() }
}
/**
 * Both checks are of the point ap-1, by two people, and get the ids ac-1 and ac-2. The first photo
 * below refers to ac-1, so the ids have to stay in step.
 */
const checks = part(world => {
  const measured = { acrossAngle: '75', temperature: '4', verticalDistanceC: '16.2', horizontalDistanceC: '42' }
  const road = {
    ...measured,
    acrossTypeName: '公路',
    acrossName: '高速公路',
    verticalDistance: 8,
    horizontalDistance: 8,
  }
  return ['u-wangfang', 'u-liwei'].map((user, at) =>
    checkOf(
      world,
      { ...road, id: `ac-${at + 1}` },
      points(world).find(point => point.id === 'ap-1')!,
      world.person(user)!,
    ),
  )
})
/** The photos of the checks, some of which come before their record. */
const photos = part(() => [{ recordId: 'ac-1', filePath: 'img/photo.jpg' }])
// Stored under the id the client sent, without looking for a check of that id. That is why
// saveRecord takes the check's id from the client and makes none of its own.
pictureTypes.jiaokuapaicha = (filePath, { recordId }, world) => {
  photos(world).push({ recordId, filePath })
  return world.newId()
}

/**
 * Decodes the named texts once more. A missing one becomes an empty string, and a malformed escape
 * throws, so callers decode before they store anything.
 */
const decoded = (params: Record<string, string>, ...names: string[]) =>
  Object.fromEntries(names.map(name => [name, decodeURI(params[name] ?? '')]))

export const answers: Answers = {
  'GET /across/getAcrossPoints': ({ pageNo, pageSize }, world) => page(points(world), pageNo, pageSize, '1'),
  'GET /across/getSearchs': ({ name }, world) => ({
    t: points(world).filter(point => point.name.includes(decodeURI(name))),
  }),
  'GET /across/getAcross': ({ id }, world) => ({ t: points(world).find(point => point.id === id) }),
  'GET /across/getTowerInfoTByType': ({ type }) => ({ t: standards[type] ?? [] }),
  'POST /across/saveBasCTowerInfo'(params, world) {
    // Empty counts as missing, but the string '0' passes. `towerId` must split into exactly two
    // parts; whether such towers exist is not looked at here.
    const needed = ['companyId', 'name', 'lineId', 'nztQz', 'kydQz', 'span', 'spanName', 'grand', 'unit', 'unitTwo']
    const { span: type, kydQz, towerId = '', voltageGrade, screeningId } = params
    if (needed.some(name => !params[name]) || towerId.split(',').length !== 2) return { flag: '保存失败' }
    const { name, spanName, lineId } = decoded(params, 'name', 'spanName', 'lineId')
    // Looked up among the standards of the point's own type; undefined when none of them has the
    // id `screeningId`.
    const fishingLogo = standards[type]?.find(one => one.id === screeningId)?.fishingLogo
    points(world).unshift({
      id: world.newId(),
      name,
      spanName,
      lineId,
      type,
      kydQz,
      towerId,
      voltageGrade,
      fishingLogo,
    })
    return { flag: '保存成功' }
  },
  'POST /across/saveRecord'(params, world, { user }) {
    const { id, towerInfoId, acrossNameId, horizontalDistanceC } = params
    const point = points(world).find(one => one.id === towerInfoId)
    if (!id || !point || !acrossNameId || !horizontalDistanceC) return no('保存失败', '0')
    const sent = { ...params, ...decoded(params, 'acrossName', 'acrossTypeName', 'remarks'), id }
    const check = checkOf(world, sent, point, user!)
    // Saving again under a known id changes that check where it stands in the list, with the user
    // and time of the latest save. Members that the new request lacks keep their old values.
    const known = checks(world).find(one => one.id === id)
    if (known) Object.assign(known, check)
    else checks(world).unshift(check)
    return yes(undefined, '1')
  },
  'GET /across/getAcrossRecords'(params, world) {
    // Without `towerNoEnd` the range is the single tower `towerNo`. The check's "011-012" is split
    // again further down, and one of the two numbers in the range is enough.
    const { startDateStr, endDateStr, towerNo, towerNoEnd = towerNo, acrossPointName = '' } = params
    const inRange = (no: string) => Number(no) >= Number(towerNo) && Number(no) <= Number(towerNoEnd)
    const found = checks(world).filter(
      check =>
        (['deptId', 'checkUser', 'lineId'] as const).every(name => !params[name] || check[name] === params[name]) &&
        check.checkDate >= startDateStr &&
        check.checkDate.slice(0, 10) <= endDateStr &&
        check.acrossPointName!.includes(decodeURI(acrossPointName)) &&
        (!towerNo || check.towerNo!.split('-').some(inRange)),
    )
    return { t: { list: page(found, params.pageNo, params.pageSize).t.list } }
  },
  'GET /across/getAcrossRecordDetails'({ id }, world) {
    // An unknown id answers with `t` undefined. The files are put on a copy, so the stored check
    // doesn't grow a list of them.
    const check = checks(world).find(one => one.id === id)
    return { t: check && { ...check, files: photos(world).filter(photo => photo.recordId === id) } }
  },
}
