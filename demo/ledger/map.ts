/*
 * Answers requests for lines, towers and stations on a map and for the figures about them.
 * Handlers read the world they are given. Pictures of type gtjy fill a list of tower photos, which
 * the tower's base data later hands back as picList. The danger figures resolve a request to
 * lines, then to those lines' towers, and count the dangers recorded there.
 */
import { type Answers, no, page, yes } from '../answers'
import { ledgers } from './applications'
import { surveysAtTower } from './crossings'
import { dangers } from '../risk/dangers'
import { lineRecords, lineRow } from './ledger'
import { pictureTypes } from '../session/uploads'
import { within } from '../tasks/work'
import { type Line, part, teams, type World } from '../world'

/**
 * Only the GPS coordinates go out, though a tower also carries Baidu and Gb ones.
 */
const drawn = (line: Line) => ({
  lineId: line.id,
  lineName: line.name,
  voltageGrade: line.voltageGrade,
  towerList: line.towers.map(({ id, towerName, longitudeGps, latitudeGps }) => ({
    towerId: id,
    towerName,
    longitudeGps,
    latitudeGps,
  })),
})
/** Photos that came with the coordinates of towers. */
const towerPhotos = part(() => [] as { towerId: string; filepath: string }[])
// Importing this module adds the entry, so it has to be loaded before a gtjy picture arrives.
pictureTypes.gtjy = (path, { id }, world) => {
  // the photo of a channel's sign point has the same type, and no tower's `id`
  if (world.tower(id)) towerPhotos(world).push({ towerId: id, filepath: path.slice(1) })
  // A sign point's photo gets an id too, although nothing was stored for it here.
  return world.newId()
}

/** The stations stand in a row along the ring road. */
const stations = Object.values(teams).map(({ id, name }, index) => ({
  id,
  name,
  lng: (116.96 + index * 0.045).toFixed(6),
  lat: (36.62 + (index % 2) * 0.03).toFixed(6),
}))
/**
 * Matches are on whole ids, so "12" does not find "1". Without ids the result is a list with one
 * empty string, not an empty list.
 */
const idsIn = (ids = '') => ids.split(',')

/** The lines that a statistic is about: one, or those of a station. */
const linesOf = (world: World, { lineId, lineIds, officeId }: Record<string, string>) =>
  world.lines.filter(line => (officeId ? line.officeId === officeId : line.id === (lineId || lineIds)))
const towersOf = (world: World, asked: Record<string, string>) => linesOf(world, asked).flatMap(line => line.towers)
/**
 * A total of zero gives "0" instead of dividing by it; 3 of 8 gives "37.5".
 */
const share = (part: number, all: number) => (all ? ((part * 100) / all).toFixed(1) : '0')

/** Lines, towers and stations on the map, and the figures about them. */
export const answers: Answers = {
  'GET /bas/findLineByIds': ({ lineIds, towerIds }, world) =>
    world.lines
      .filter(line =>
        lineIds ? idsIn(lineIds).includes(line.id) : line.towers.some(tower => idsIn(towerIds).includes(tower.id)),
      )
      .map(drawn),
  'GET /bas/findStation2': ({ officeIds }) => stations.filter(station => idsIn(officeIds).includes(station.id)),
  'GET /bas/findDataByInputSearch': ({ viewType, inputSearch, pageNo, pageSize }, world) => {
    // The lists are functions so that only the chosen one is built. viewType has to be one of
    // these three keys.
    const all: Record<string, () => { id: string; name: string }[]> = {
      1: () => world.lines.map(({ id, name }) => ({ id, name })),
      2: () => world.towers.map(({ id, towerName }) => ({ id, name: towerName })),
      3: () => stations.map(({ id, name }) => ({ id, name })),
    }
    // Filtering comes before paging, so pages are cut from the matches alone. An empty inputSearch
    // matches every name.
    return page(
      all[viewType]().filter(one => one.name.includes(inputSearch)),
      pageNo,
      pageSize,
    ).t
  },

  'GET /dsjTj/lineBaseData': ({ lineId }, world) => {
    const line = lineRecords(world).get(lineId)
    if (!line) return no('线路不存在')
    return yes({ ...lineRow(line), towerCount: towersOf(world, { lineId }).length })
  },
  'GET /dsjTj/towerBaseData': ({ id }, world) => {
    const tower = world.tower(id)
    if (!tower) return no('杆塔不存在')
    // The first row of that ledger whose span covers the tower, both ends included: tower 012 lies
    // in 001 to 021. A ledger or row that is not found leaves the id undefined.
    const spans = (code: string) =>
      ledgers
        .find(ledger => ledger.code === code)
        ?.rows(world)
        .find(
          row => row.lineId === tower.lineId && row.startTowerNo <= tower.towerNo && tower.towerNo <= row.endTowerNo,
        )
    return yes({
      basCTower: tower,
      daoxianId: spans('01')?.id,
      groundLineId: spans('02')?.id,
      picList: towerPhotos(world).filter(photo => photo.towerId === id),
    })
  },
  'GET /dsjTj/yhQxData': (asked, world) => {
    const towers = new Set(towersOf(world, asked).map(tower => tower.id))
    const found = dangers(world).filter(
      danger => towers.has(danger.recordTower) && within(danger.recordStartTimeStr, asked.startDate, asked.endDate),
    )
    // A type without dangers is left out of the answer, not reported with zeros.
    const qxYhData = ['1', '2'].flatMap(type => {
      const all = found.filter(one => one.dangerRecordType === type)
      // Everything not at "ybh" counts as open. With 8 dangers, 3 of them open, wbhsum is 3 and
      // ybhv is "62.5".
      const open = all.filter(one => one.taskDefinitionKey !== 'ybh').length
      return all.length ? [{ type, wbhsum: open, allsum: all.length, ybhv: share(all.length - open, all.length) }] : []
    })
    return yes({ qxYhData })
  },
  'GET /dsjTzTj/getJCKYDataByTower': surveysAtTower,
  'POST /dsjTzTj/getJCKYDataByTower': surveysAtTower,
  'POST /recordYJ/getNewdangerRecord': ({ towerId, pageNo, pageSize }, world) => {
    const found = dangers(world).filter(danger => danger.recordTower === towerId && danger.dangerRecordType !== '0')
    const { list, count } = page(found, pageNo, pageSize).t
    return yes({ newdangerRecordList: list, count })
  },
}
