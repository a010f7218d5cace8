/*
 * Answers the requests by which a user finds a tower, classifies what he saw, reports it with
 * pictures and voice notes, and follows it up. A report passes through addDanger into storeDanger,
 * which keeps it among the world's dangers and the open problems; the history lists read it back
 * through shown, which joins its files. Files know their record only by opid, so either may come
 * first. The library answers read the fixed entries and need no world.
 */
import { type Answers, type Handler, no, page, yes } from '../answers'
import { type Danger, dangers, recordFiles, shown } from './dangers'
import { storeDanger } from './openProblems'
import { entries, type LibraryEntry } from './riskLibrary'
import { addMenus } from '../menus'
import { towersOf } from '../patrol/channel'
import { byDistance, now } from '../patrol/patrol'
import { keepUpload, pictureTypes } from '../session/uploads'
import { part, type World } from '../world'

addMenus('隐患缺陷', 500, ['风险上报', 'defectsUpgradesReport'], ['今日上报', 'reportForToday'])

// Adds a handler for each picture kind to the table of the uploads. The kinds must be those that
// shown asks filesOf for, or the pictures would be stored and not listed. The path loses its first
// character, as in '/img/photo.jpg' to 'img/photo.jpg'.
for (const kind of ['fxsb', 'gzpz']) {
  pictureTypes[kind] = (path, { opid }, world) => {
    const id = world.newId()
    recordFiles(world).push({ id, opid, kind, filepath: path.slice(1) })
    return id
  }
}
/** The client has encoded free texts once more than the request did. */
export const plain = (text = '') => decodeURIComponent(text)

/** Answers the stored record; one without its id, its reporter, its tower or its words is not stored. */
export function addDanger(params: Record<string, string>, world: World) {
  const { id, recordUserId, recordTower, recordRemarks } = params
  // The undefined returned here is what both reporting routes turn into 保存失败.
  if (!id || !recordRemarks || !world.person(recordUserId) || !world.tower(recordTower)) return
  // Only values with an escape are decoded: '%E5%A1%94' becomes 塔, while '50%' stays as it is,
  // because decodeURIComponent would throw on it.
  const isEncoded = (value: string) => /%[0-9A-F]{2}/.test(value)
  const sent = Object.entries(params).map(([name, value]) => [name, isEncoded(value) ? plain(value) : value])
  // The sent fields are spread first, so that the grade, time and workflow step set below win over
  // any of the same name. Without a dangerScale the grade is '4', which otherGrade turns into
  // level '3' when a hazard joins the open problems.
  const danger = {
    ...Object.fromEntries(sent),
    dangerRecordType: params.dangerRecordType || '0',
    dangerRange: params.dangerScale || '4',
    recordStartTimeStr: now(),
    taskDefinitionKey: 'fxsh_simple',
  } as Danger
  // A report with a known id replaces the stored one, so sending it twice does not raise the
  // counts.
  storeDanger(world, danger)
  return danger
}
/**
 * Counts closed reports too, unlike openDangers.
 */
const atTower: Handler = ({ recordTower }, world) => ({
  t: dangers(world).filter(danger => danger.recordTower === recordTower).length,
})
const ownOf = (world: World, user: string) => dangers(world).filter(danger => danger.recordUserId === user)

/** A tracking record, by the danger record it belongs to. */
export const tracking = part(() => [
  {
    id: 'track-1',
    recordId: 'danger-l-qd-026',
    opuser: 'u-liwei',
    optime: '2026-12-24 15:00:00',
    remark: '未见新的缺失',
  },
])

/**
 * Works on the file's own id, not its record's, and serves pictures and videos alike. A second
 * call for the same id fails, as the file is gone.
 */
const remove: Handler = ({ id }, world) => {
  const files = recordFiles(world)
  const at = files.findIndex(file => file.id === id)
  if (at < 0) return no('删除失败')
  // Must change the world's own array; a filtered copy would leave the file in place.
  files.splice(at, 1)
  return yes()
}

/** The library's entries that are alike down to a level are one at that level. */
const distinct = <T>(rows: LibraryEntry[], key: keyof LibraryEntry, row: (entry: LibraryEntry) => T) =>
  [...new Map(rows.map(entry => [entry[key], entry])).values()].map(row)
const facility = (entry: LibraryEntry) => ({ facilitiesId: entry.facilitieId, facilitiesName: entry.facilitieName })
/**
 * The library's nine lines give three facilities, in the order in which they first appear: 线路本体,
 * 通道环境 and 未知.
 */
const facilities = () => distinct(entries, 'facilitieId', one => ({ id: one.facilitieId, name: one.facilitieName }))
const risks = (id: string) => {
  const below = entries.filter(entry => entry.partId === id)
  return distinct(below, 'dangerId', one => ({ id: one.dangerId, name: one.dangerName }))
}
/**
 * The lowest level needs no distinct: the entries go out whole, with their grade and the ids of
 * all levels above.
 */
const symptoms = (id: string) => entries.filter(entry => entry.dangerId === id)

/** Reporting risks, hazards and defects, and the library they are classified by. */
export const answers: Answers = {
  'GET /sys/chooseTowerByDistance': ({ longitudeBaidu, latitudeBaidu, dist, search }, world) => {
    const found = search ? world.towers.filter(tower => tower.towerName.includes(search)) : world.towers
    const near = byDistance(world, latitudeBaidu, longitudeBaidu, found)
    // A dist that is missing, zero or not a number means 2000 metres. The limit itself is
    // excluded, and at most 20 towers remain.
    return yes(
      near
        .filter(({ metres }) => metres < (Number(dist) || 2000))
        .slice(0, 20)
        .map(({ tower }) => ({
          ...tower,
          voltageGradeStr: world.dictionaries.VOLTAGE_GRADE.find(({ value }) => value === tower.voltageGrade)?.label,
          basCSection: { basCLine: { xlid: tower.lineId, lineName: tower.lineName } },
        })),
    )
  },
  'GET /channel/findChannelTower': ({ channelId }, world) => ({
    t: (towersOf(world, channelId) ?? []).map(({ id, towerName, towerNo }) => ({ towerId: id, towerName, towerNo })),
  }),

  'GET /danger/defectTypeList': ({ type }) => {
    // Any type but 1 and 2 gets the last pair. The ids join type and position, so 外破 is '1-1', the
    // defectType that the seeded crane report carries.
    const names = { 1: ['树障', '外破', '异物'], 2: ['本体缺陷', '附属设施缺陷'] }[type] ?? ['环境风险', '设备风险']
    return yes(
      names.map((name, index) => ({ id: `${type}-${index}`, name })),
      '1',
    )
  },
  'GET /danger/findDangerFXSBList': ({ type, id }) => {
    const types = () =>
      distinct(entries, 'deviceTypeId', one => ({
        id: one.deviceTypeId,
        typeName: one.deviceTypeName,
        ...facility(one),
      }))
    // Without an id this gives the devices of the whole library, and deviceParts does the same for
    // parts; risks and symptoms give an empty list instead.
    const devices = () => {
      const below = entries.filter(entry => !id || entry.deviceTypeId === id)
      return distinct(below, 'deviceId', one => ({ id: one.deviceId, name: one.deviceName }))
    }
    const deviceParts = () => {
      const below = entries.filter(entry => !id || entry.deviceId === id)
      return distinct(below, 'partId', one => ({ id: one.partId, name: one.partName }))
    }
    // The type counts levels from 1, so '4' picks deviceParts, and id is that of the level above.
    // It must be '1' to '6': outside that there is no function to call.
    return [facilities, types, devices, deviceParts, () => risks(id), () => symptoms(id)][Number(type) - 1]()
  },
  'GET /danger/getFengXianShiBie': ({ type, id }) => {
    const types = () => {
      const below = entries.filter(entry => entry.facilitieId === id)
      return distinct(below, 'deviceTypeId', one => ({ id: one.deviceTypeId, typeName: one.deviceTypeName }))
    }
    // This route goes from device type straight to part, so the name has to tell the device as
    // well: 瓷绝缘子-伞裙.
    const deviceParts = () => {
      const below = entries.filter(entry => entry.deviceTypeId === id)
      return distinct(below, 'partId', ({ partId, deviceId, deviceName, partName }) => ({
        id: partId,
        partId,
        deviceId,
        name: `${deviceName}-${partName}`,
      }))
    }
    // One level fewer than in findDangerFXSBList: here '4' means risks, not parts.
    return [facilities, types, deviceParts, () => risks(id), () => symptoms(id)][Number(type) - 1]()
  },
  'GET /danger/findFXSBList': ({ name }) => {
    // An empty name matches every part. Facilities, risks and symptoms are not searched; 螺栓
    // matches two entries, which become one row for their part.
    const word = plain(name).trim()
    const found = entries.filter(entry => `${entry.deviceTypeName}${entry.deviceName}${entry.partName}`.includes(word))
    return distinct(found, 'partId', one => ({
      id: one.partId,
      name: one.partName,
      typeId: one.deviceTypeId,
      typeName: one.deviceTypeName,
      deviceId: one.deviceId,
      deviceName: one.deviceName,
      ...facility(one),
    }))
  },
  'GET /danger/getDangerInfoBykeys': ({ keys }) => {
    const words = keys.split(',').filter(Boolean)
    // One matching word is enough, and it may stand in any value, ids and grades included: '断股,螺栓'
    // finds four entries.
    const isFound = (entry: (typeof entries)[number]) =>
      words.some(word => Object.values(entry).join(' ').includes(word))
    // without words the whole library, as a phone downloads it: level by level that would be a hundred requests
    return { t: words.length ? entries.filter(isFound) : entries }
  },

  'GET /dangerUpgrades/getDangerCountFortower': atTower,
  'GET /danger/getDangerCountFortower': atTower,
  'POST /dangerUpgrades/insertDangerous': (params, world) => (addDanger(params, world) ? yes() : no('保存失败')),
  'POST /user/addDangerous': (params, world) => {
    const danger = addDanger(params, world)
    return danger ? yes(danger) : no('保存失败')
  },
  'GET /dangerUpgrades/historyDangerList': ({ current, recordTower }, world) => {
    // With a tower, the reports of everyone there; without one, only those of the user in current.
    const rows = recordTower
      ? dangers(world).filter(danger => danger.recordTower === recordTower)
      : ownOf(world, current)
    return yes(
      rows.map(row => shown(world, row)),
      '1',
    )
  },
  'GET /user/historyDangerList': ({ current, todayFlag, pageNo, pageSize }, world) => {
    const today = now().slice(0, 10)
    // Any non-empty todayFlag counts as set, and then the list goes out unpaged with its count.
    const rows = ownOf(world, current).filter(one => !todayFlag || one.recordStartTimeStr.startsWith(today))
    const all = rows.map(row => shown(world, row))
    return todayFlag ? yes({ list: all, count: all.length }, '1') : page(all, pageNo, pageSize, '1')
  },
  'GET /danger/getDangerCountByEmp': ({ current }, world) => ({ t: ownOf(world, current).length }),

  'POST /user/audioRecorderUpload': ({ recordId, fileType, voiceLength }, world, call) => {
    const id = world.newId()
    const filepath = keepUpload(world, call, 'voice').slice(1)
    // The kind has to come out as 'voice1' or 'voice2' to be listed by shown. The recordId is not
    // checked, so a note may precede its report.
    recordFiles(world).push({ id, opid: recordId, kind: `voice${fileType}`, filepath, voiceLength })
    return yes({ id })
  },
  'POST /danger/deletePic': remove,
  'POST /danger/deleteVideo': remove,

  'POST /danger/findTailDangerList': ({ recordId }, world) =>
    yes(
      tracking(world)
        .filter(one => one.recordId === recordId)
        .map(one => ({ ...one, opuserName: world.person(one.opuser)?.empName })),
    ),
  'POST /danger/tailDangerous': ({ recordId, opuser, remark, dangerRange }, world) => {
    // Finds reported records only, not those that just the register has. An unknown id stops here,
    // before anything is changed.
    const danger = dangers(world).find(one => one.id === recordId)
    if (!danger) return no('没有找到该记录')
    if (dangerRange) danger.dangerRange = dangerRange
    // The new id goes back to the client; files can name it as their opid, as the seeded 'photo-2'
    // does with 'track-1'.
    const record = { id: world.newId(), recordId, opuser, optime: now(), remark: plain(remark) }
    tracking(world).push(record)
    return yes({ id: record.id })
  },
}
