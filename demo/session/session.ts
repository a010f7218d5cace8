/*
 * Opens login sessions and answers the core requests around them: settings, menus, dictionaries,
 * people and positions. The answers form one table keyed by method and path, and all state lies in
 * the world passed in. A login enters its token in `world.sessions`, and a logout takes it out
 * again by the authorization header. Positions come in as WGS84 and are converted anew for each
 * request.
 */
import { randomUUID } from 'node:crypto'
import gcoord from 'gcoord'
import { type Answers, no, yes } from '../answers'
import { homeOf, menusOf } from '../menus'
import { type Person, type World, metres } from '../world'

/**
 * Takes `roles` and `password` out and passes on all other members, so a new member that must not
 * reach the client has to be named here too. The copy is shallow: nested objects such as `office`
 * are shared with the world.
 */
export const record = ({ roles: _, password: __, ...person }: Person) => person

/** Opens a session for a person, as an accepted login does. */
export function openSession(world: World, person: Person, om = false) {
  const token = randomUUID()
  // The map holds only the person's id, not the person. Each login adds a token of its own, so
  // earlier sessions of the same person stay open.
  world.sessions.set(token, person.id)
  return {
    user: record(person),
    token,
    settings: {
      setting_YJDangerFlag: om ? '1' : '0',
      setting_dangershownum: 2,
      leader_group: person.positionId === '8',
      pleader_person: person.loginName === 'gaolin',
      danger_type_show: 0,
      danger_tier: 4,
    },
  }
}

/** A position record for a GPS point; the address is that of the nearest tower. */
function positionAt(world: World, latitude: number, longitude: number) {
  // Goes through the towers and keeps the nearest so far. The start distance of Infinity lets the
  // first measurable tower win, and on a tie the earlier one stays. The list must hold at least
  // one tower, as the address below reads `near.tower`.
  const near = world.towers.reduce(
    (best, tower) => {
      const away = metres(latitude, longitude, Number(tower.wdgps), Number(tower.jdgps))
      return away < best.away ? { away, tower } : best
    },
    { away: Infinity, tower: world.towers[0] },
  )
  // gcoord takes and gives longitude first, the reverse of this function's parameters; swapped
  // values would describe another place.
  const [googlejd, googlewd] = gcoord.transform([longitude, latitude], gcoord.WGS84, gcoord.GCJ02)
  const [baidujd, baiduwd] = gcoord.transform([longitude, latitude], gcoord.WGS84, gcoord.BD09)
  const place = `${near.tower.lineName}${near.tower.towerNo}号塔附近`
  return {
    latitude: String(latitude),
    lontitude: String(longitude),
    altitude: '86',
    googlejd: googlejd.toFixed(6),
    googlewd: googlewd.toFixed(6),
    baidujd: baidujd.toFixed(6),
    baiduwd: baiduwd.toFixed(6),
    addr: `岱东省泉城市历山区${place}`,
    province: '岱东省',
    city: '泉城市',
    district: '历山区',
    dwfs: '1',
    dwjk: '1',
  }
}

/** Login, settings, menus and the small requests of the core. */
export const answers: Answers = {
  'POST /login': ({ loginName, password }, world, { om }) => {
    const person = world.people.find(one => one.loginName === loginName || one.mobileNumber === loginName)
    if (!person || person.password !== password) return no('手机号码或密码错误!')
    return yes(openSession(world, person, om), '1')
  },
  'POST /logout': (_params, world, { headers }) => {
    world.sessions.delete(headers.authorization ?? '')
    return { status: '1' }
  },
  'GET /sys/getInitSettings': (_params, _world, { origin }) =>
    yes(
      {
        system_app_http: '1',
        system_app_http_timeout: '15000',
        index_app_rwxs: '1',
        platform_image: `${origin}/static`,
        index_map_service: '',
        index_map_vpn_service: '',
        mpush_server_bind: `${origin}/push`,
        platform_imserver: `${origin.replace('http', 'ws')}/im`,
        sys_rtmp_server: 'rtmp://127.0.0.1/live/',
        sys_rtmp_bufferTime: '1',
        sys_rtmp_maxBufferTime: '3',
      },
      '1',
    ),
  'GET /getAppSetting': ({ code }, world, { origin, user }) => {
    // These depend on the request's origin or user, so they are built for each request and come
    // before the stored settings. A code without a value here falls through to `world.settings`.
    const dynamic: Record<string, string | undefined> = {
      mpush_server_bind: `${origin}/push`,
      kvd_cloud_overhaul_url: origin,
      app_index_page: homeOf(user),
    }
    return yes(dynamic[code] ? { value: dynamic[code] } : world.settings[code])
  },
  'GET /sys/getSettings': () =>
    yes(
      {
        system_app_shuiying: '1',
        system_app_fx_shuiying: '1',
        system_app_takephoto_fbl: '2160*2160',
        system_app_xunshi_quality: '80',
        system_app_danger_quality: '90',
      },
      '1',
    ),
  'POST /getMenuData': (_params, world, { user, om }) => ({ t: menusOf(world, user!, om) }),
  'GET /getAppVersion': () => ({ t: { value: '2.10.0', remarks: '' } }),
  'GET /sys/checkImei': () => ({ status: '0' }),
  'GET /sys/updateUser': ({ id }, world) => yes(record(world.person(id)!)),
  'GET /sys/getOffLinePzlist': () => yes([]),
  'POST /sys/shake': () => yes(1, '1'),
  'POST /openInform': () => ({ t: 1 }),
  'GET /user/getDictByType': ({ type }, world) => {
    const items = world.dictionaries[type]
    return items ? yes(items) : no(`没有字典${type}`)
  },
  'GET /user/getDictByValue': ({ type, value }, world) =>
    yes(world.dictionaries[type]?.find(item => item.value === value)?.label ?? ''),
  'GET /user/getRoleList': ({ userId }, world) => yes(world.person(userId)?.roles ?? []),
  'GET /user/getTowerOwnerId': ({ towerId }, world) => {
    // The way goes from the tower to its line and on to the people of that line's office. An
    // unknown tower gives no line, and then nobody matches.
    const line = world.lines.find(one => one.id === world.tower(towerId)?.lineId)
    return yes(
      world.people
        .filter(person => person.office.id === line?.officeId)
        .map(({ id, empName }) => ({ ownerEmp: { id, empName } })),
    )
  },
  'GET /user/getProcessId': () => yes('p-danger', '1'),
  'GET /user/getActivityImpls': () => yes('', '1'),
  'GET /Location/getPosition': ({ latitude, lontitude }, world) =>
    yes(positionAt(world, Number(latitude), Number(lontitude))),
  'POST /Location/uploadimmediately': () => 'ok',
  'GET /bas/getVoltageLevelList': (_params, world) => world.dictionaries.VOLTAGE_GRADE,
  'GET /bas/changeGpsToBaidu': ({ wdgps, jdgps }) => {
    const [jdbaidu, wdbaidu] = gcoord.transform([Number(jdgps), Number(wdgps)], gcoord.WGS84, gcoord.BD09)
    return { wdbaidu: wdbaidu.toFixed(6), jdbaidu: jdbaidu.toFixed(6) }
  },
  'POST /bas/getTtshTower': ({ id }, world) => [world.tower(id)].filter(Boolean),
  'POST /backLog/updateBackLog': () => 'ok',
}
