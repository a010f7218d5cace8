/*
 * Answers the position board from the world's lines and towers and from two fixed tables of
 * devices and hospitals. Queries for nearby lines, devices and hospitals only read. Signing in at
 * towers is the one request that writes: it adds visits to the list shared with the patrol code.
 */
import { type Answers, no } from '../answers'
import { addMenus } from '../menus'
import { towersAround } from '../patrol/channelMap'
import { now, rules, visits } from '../patrol/patrol'
import { type Line, metres } from '../world'

addMenus('看板', 800, ['位置看板', 'position'])

const lineRecord = ({ id, name, voltageGrade }: Line) => ({ id, lineName: name, voltageGrade })

/**
 * Each entry in `towers` stands for one device and must be an existing tower id, as the lookup
 * below asserts it. `picture` ends up in the query of the icon's address.
 */
const deviceTypes = [
  { value: '21', label: '通道可视化', picture: '视频', towers: ['l-qd-002', 'l-qd-012', 'l-tq-246', 'l-ds-010'] },
  { value: '22', label: '微气象站', picture: '分析', towers: ['l-qd-004', 'l-tq-250'] },
  { value: '23', label: '故障定位', picture: '附近', towers: ['l-qd-006', 'l-ds-001'] },
]
const hospitals: [name: string, phone: string, address: string, lng: number, lat: number][] = [
  ['泉城市中心医院', '0531-85550120', '解放路105号', 117.036, 36.668],
  ['泉城市第三人民医院', '0531-85550320', '工业北路12号', 117.13, 36.7],
  ['东山镇卫生院', '', '东山镇府前街8号', 117.24, 36.57],
]

/** The position board's lines, devices and hospitals, and its check-in with one key. */
export const answers: Answers = {
  'GET /map/findTowersForNearby'({ latitudeBaidu, longitudeBaidu }, world) {
    // Several near towers can belong to one line; the set makes each line appear once, and with
    // all its towers, not just the near ones.
    const near = new Set(towersAround(world, latitudeBaidu, longitudeBaidu, 3000).map(tower => tower.lineId))
    return world.lines.filter(line => near.has(line.id)).map(line => ({ ...lineRecord(line), towers: line.towers }))
  },
  'GET /bas/getLinesByIds': ({ lineIds }, world) =>
    lineIds
      .split(',')
      .flatMap(id => world.lines.filter(line => line.id === id))
      .map(line => ({ line: lineRecord(line), towers: line.towers })),

  'POST /xunshi/signTowerZXXJ'({ userid, towerIds = '', latitude, lontitude, addr }, world) {
    // Towers at or beyond `rules.metres` from the sent position are dropped silently, and the
    // request fails only if none is left. With three ids sent and two near enough, two visits are
    // stored and `flag` is '2'.
    const ids = towerIds.split(',').filter(id => world.metresTo(id, latitude, lontitude) < rules.metres)
    if (!userid || !ids.length) return no('没有可签到的杆塔', '1')
    // Arrival and departure are both set at once, so the visit is complete as soon as it is
    // stored.
    const visit = { userid, addr, opstatus: '2', major: '2', intime: now(), outtime: now() } as const
    for (const towerId of ids)
      visits(world).push({ ...visit, opid: world.newId(), towerId, startedAt: Date.now(), photos: [] })
    return { status: '0', flag: String(ids.length) }
  },

  'GET /basCDevice/getDeviceTypes': () => ({ t: deviceTypes.map(({ value, label }) => ({ value, label })) }),
  'POST /basCDevice/getDeviceByType'({ deviceType }, world, { origin }) {
    const type = deviceTypes.find(one => one.value === deviceType)
    // For an unknown device type `t` stays undefined instead of becoming an empty list.
    const t = type?.towers.map((towerId, index) => {
      const { towerName, jdgps, wdgps } = world.tower(towerId)!
      return {
        id: `dev-${deviceType}-${index + 1}`,
        icon: `${origin}/static/menu/device.svg?${encodeURIComponent(type.picture)}`,
        longitudeGps: jdgps,
        // beside the tower, or one would hide the other
        latitudeGps: (Number(wdgps) + 0.002).toFixed(6),
        deviceTypeStr: type.label,
        name: `${type.label}${index + 1}号`,
        companyName: '泉城供电公司',
        towerName,
        status: index === 1 ? '离线' : '在线',
      }
    })
    return { t }
  },

  'GET /map/getBasCAdressData': ({ longitudeGps, latitudeGps, typeName }) =>
    (typeName === '医院' ? hospitals : [])
      .map(([name, phone, address, lng, lat], index) => ({
        hospital: { id: `yy-${index + 1}`, name, phone, address, longitudeGps: lng, latitudeGps: lat },
        away: metres(lat, lng, Number(latitudeGps), Number(longitudeGps)),
      }))
      .sort((a, b) => a.away - b.away)
      .map(({ hospital, away }) => ({ ...hospital, distance: `${(away / 1000).toFixed(1)}公里` })),
}
