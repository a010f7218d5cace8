/*
 * Finds towers near a position, corrects their coordinates and enters new towers, together with
 * the choices a form for them needs. A new tower goes through lineFor, which finds or creates its
 * line, and is then put both in the world's list and in that line's own. Distances are worked out
 * from Baidu coordinates.
 */
import { type Answers, no, yes } from '../answers'
import { towerDetails, towerInLedger } from './ledger'
import { addMenus } from '../menus'
import { byDistance } from '../patrol/patrol'
import { dict, extendWorld, type Tower, type World } from '../world'

addMenus('台账管理', 420, ['杆塔维护', 'ganTaWeiHuIndex'], ['杆塔校验', 'ganTaJiaoYan'])
// getLineList hands this entry out as importantGradeList.
extendWorld(({ dictionaries }) => {
  dictionaries.IMPORTANT_GRADE = dict('0:特级', '1:一级', '2:二级', '3:三级', '4:四级')
})

/**
 * Below 1000 metres the text is in whole metres, from there on in kilometres with one decimal:
 * 350.4 gives 350米 and 1540 gives 1.5公里. The colour changes at the same limit.
 */
const shown = (tower: Tower, metres: number) => ({
  ...tower,
  distance: metres < 1000 ? `${Math.round(metres)}米` : `${(metres / 1000).toFixed(1)}公里`,
  distanceColor: metres < 1000 ? '#12713b' : '#51606e',
})
/**
 * Makes "012" and "12" equal for checkTowerNo, while "012+1" becomes "12+1" and stays a number of
 * its own.
 */
const numberOf = (towerNo: string) => towerNo.replace(/^0+/, '')
const places = (asked: Record<string, string>) => {
  const { jdgps, wdgps, longitudeBaidu, latitudeBaidu, longitudeGb, latitudeGb } = asked
  // The GPS position is kept under two pairs of names, both filled from jdgps and wdgps so that
  // they agree.
  return {
    jdgps,
    wdgps,
    longitudeGps: jdgps,
    latitudeGps: wdgps,
    longitudeBaidu,
    latitudeBaidu,
    longitudeGb,
    latitudeGb,
  }
}
function lineFor(world: World, { lineId, lineName: name, voltageGrade }: Record<string, string>, officeId: string) {
  const known = world.lines.find(line => line.id === lineId)
  // A known line keeps its own name, voltage and office; the asked ones serve a new line only.
  if (known) return known
  world.lines.push({ id: world.newId(), name, voltageGrade, officeId, companyId: 'c-jn', towers: [] })
  return world.lines.at(-1)!
}

/** Where towers stand: measured anew, corrected, and entered for the first time. */
export const answers: Answers = {
  'GET /bas/chooseSignTower': ({ longitudeBaidu, latitudeBaidu, lineId }, world) => {
    const line = world.lines.find(one => one.id === lineId)
    const near = byDistance(world, latitudeBaidu, longitudeBaidu, line?.towers)
    if (line) near.sort((a, b) => a.tower.orders - b.tower.orders)
    // Towers of a known line all go out, in their order along it; otherwise the list stops at 60.
    return { t: near.slice(0, line ? undefined : 60).map(({ tower, metres }) => shown(tower, metres)) }
  },
  'GET /bas/getDistance': ({ id, longitudeBaidu, latitudeBaidu }, world) =>
    Math.round(world.metresTo(id, latitudeBaidu, longitudeBaidu)),
  'GET /bas/jiaoYanTower': (asked, world) => {
    const tower = towerInLedger(world, asked.id)
    if (!tower) return no('校验失败，杆塔不存在')
    // A coordinate that the request lacks overwrites the old one with undefined, so a request has
    // to bring them all.
    Object.assign(tower, places(asked))
    return yes()
  },

  'GET /bas/checkHasQuanXian': (_asked, _world, { user }) => (user!.roleEname === 'xsy' ? 'N' : 'Y'),
  'GET /bas/getLineList': (_asked, { lines, dictionaries, people }) => ({
    lineList: lines.map(({ id, name }) => ({ id, lineName: name })),
    dianYaList: dictionaries.VOLTAGE_GRADE,
    assetOwnerList: dictionaries.ASSET_OWNER,
    managerOrgList: dictionaries.MANAGER_ORG,
    importantGradeList: dictionaries.IMPORTANT_GRADE,
    officeList: [...new Map(people.map(({ office }) => [office.id, office])).values()],
  }),
  'GET /bas/changeFuZeRen': ({ id }, world) => ({ userList: world.people.filter(person => person.office.id === id) }),
  'GET /bas/checkTowerNo': ({ lineId, towerNo }, world) =>
    world.towers.some(tower => tower.lineId === lineId && numberOf(tower.towerNo) === numberOf(towerNo)) ? '1' : '0',
  'POST /bas/saveTower': (asked, world, { user }) => {
    const line = lineFor(world, asked, asked.office || user!.office.id)
    const towerNo = asked.towerNo.padStart(3, '0')
    // "012+1" stands between 012 and 013
    const orders = parseInt(towerNo, 10) + (/[+-]/.test(towerNo) ? 0.5 : 0)
    // The general details come first, so that the fields below win over any they share.
    const tower: Tower = {
      ...towerDetails(orders),
      ...places(asked),
      id: world.newId(),
      towerName: asked.towerName,
      towerNo,
      lineId: line.id,
      lineName: line.name,
      voltageGrade: line.voltageGrade,
      companyId: line.companyId,
      orders,
      towerProp: '1',
      ttshFlag: '0',
      ttshIds: '',
    }
    // Both lists hold the same object, so a later change to the tower shows in each.
    world.towers.push(tower)
    line.towers.push(tower)
    // The push put the tower last; sorting moves 012+1, with orders 12.5, between 12 and 13.
    line.towers.sort((a, b) => a.orders - b.orders)
    return yes(tower.id)
  },
}
