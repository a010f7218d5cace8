/*
 * Cuts each line into channels of ten towers and answers the requests for patrolling them: lists,
 * check-in, uploads and records. A check-in puts a visit at the front of `channelVisits`, and its
 * `opid` is the key under which later uploads and record requests find it. Visits point to
 * channels by `channelId`, and `record` joins the two for display. Routes shared with tower patrol
 * go through `replacing`: each looks at a flag or an id and calls `replaced()` when the request is
 * not about a channel. Moving a check-in point changes the channel in place, so lists and distance
 * checks follow it.
 */
import { type Answers, type Call, no, replacing, yes } from '../answers'
import { addMenus } from '../menus'
import { now, rules } from './patrol'
import { keepUpload, pictureTypes } from '../session/uploads'
import { runningTasks } from '../tasks/work'
import { dict, extendWorld, metres, part, type Person, type World } from '../world'

/** The corridor under ten towers of a line; one checks in at the tower in its middle. */
interface Channel {
  id: string
  name: string
  lineId: string
  lineName: string
  officeId: string
  startNo: string
  endNo: string
  channelTypeStr: string
  siginTower: string
  siginTowerNo: string
  signLng: string
  signLat: string
  signDistance: string
  twomasterName: string
  /**
   * In the order of the line; `shown` takes it out before a channel goes to the client.
   */
  towerIds: string[]
}
const kinds = ['树木', '施工', '居民区']
export const channels = part(world =>
  world.lines.flatMap(line =>
    Array.from({ length: Math.ceil(line.towers.length / 10) }, (_, index): Channel => {
      // A line of 23 towers gives three channels, with 10, 10 and 3 towers.
      const towers = line.towers.slice(index * 10, index * 10 + 10)
      // With 10 towers the middle is index 5, with 3 it is index 1. The number of slices was
      // rounded up from the tower count, so a slice holds at least one tower and `first` and
      // `last` exist.
      const [first, middle, last] = [towers[0], towers[Math.floor(towers.length / 2)], towers.at(-1)!]
      return {
        id: `td-${line.id}-${index + 1}`,
        name: `${line.name}${first.towerNo}-${last.towerNo}通道`,
        lineId: line.id,
        lineName: line.name,
        officeId: line.officeId,
        startNo: first.towerNo,
        endNo: last.towerNo,
        channelTypeStr: kinds[index % kinds.length],
        siginTower: middle.id,
        siginTowerNo: middle.towerNo,
        signLng: middle.jdgps,
        signLat: middle.wdgps,
        signDistance: String(rules.metres),
        twomasterName: '王芳',
        towerIds: towers.map(({ id }) => id),
      }
    }),
  ),
)

/** One patrol of a channel, with the records of the towers photographed on it. */
interface ChannelVisit {
  opid: string
  channelId: string
  opuserid: string
  opusername: string
  intime: string
  inXxdz: string
  inJdGps: string
  inWdGps: string
  /**
   * `filetype` is '0' for the check-in photo, '1' for a later photo and '2' for a clip.
   */
  fileList: { fileid: string; filetype: string; filepath: string; fenmianPath?: string }[]
  /**
   * An entry is opened by the first photo of a tower; its `opid` is its own, not that of the
   * patrol.
   */
  towers: { towerId: string; opid: string; photos: string[] }[]
}
/**
 * Newest first, because the check-in adds at the front. `firstVisit` is kept apart, so a reader
 * that wants it too has to go through `allVisits`.
 */
export const channelVisits = part(() => [] as ChannelVisit[])
/** Made before anybody has opened the client, so that the records have something to show. */
const firstVisit = part((world): ChannelVisit => {
  const { id: channelId, signLng: inJdGps, signLat: inWdGps } = channels(world)[0]
  const by = { opid: 'op-td-1', opuserid: 'u-wangfang', opusername: '王芳', intime: now() }
  return { ...by, channelId, inXxdz: '泰山北麓', inJdGps, inWdGps, fileList: [], towers: [] }
})
/**
 * The array is new on each call but holds the stored visits themselves, so a file pushed to a
 * visit found through `visitOf` stays. A new visit has to be added to `channelVisits` instead.
 */
const allVisits = (world: World) => [...channelVisits(world), firstVisit(world)]
const visitOf = (world: World, opid: string) => allVisits(world).find(visit => visit.opid === opid)
const today = ({ intime }: ChannelVisit) => intime.slice(0, 10) === now().slice(0, 10)

/**
 * Measured to the check-in point, which need not be the middle tower any more: the `gtjy` upload
 * can move it.
 */
const away = ({ signLat, signLng }: Channel, latitude: unknown, longitude: unknown) =>
  metres(Number(signLat), Number(signLng), Number(latitude), Number(longitude))
const shown = ({ towerIds: _, ...channel }: Channel) => channel
export const towersOf = (world: World, channelId: string) =>
  channels(world)
    .find(({ id }) => id === channelId)
    ?.towerIds.map(id => world.tower(id)!)
/** The channels of a team by their distance, each with the person's patrol of today. */
export const channelsNear = (world: World, me: Person, latitude: unknown, longitude: unknown) =>
  channels(world)
    .filter(channel => channel.officeId === me.office.id)
    .map(channel => {
      const mine = channelVisits(world).findLast(
        visit => visit.channelId === channel.id && visit.opuserid === me.id && today(visit),
      )
      return { ...shown(channel), distance: Math.round(away(channel, latitude, longitude)), opid: mine?.opid }
    })
    .sort((a, b) => a.distance - b.distance)

/**
 * `task` chooses between the channels that have a task and all of them. `signLat` and `signLng`
 * are the person's position here, not the check-in point that goes by the same names in a channel.
 */
const list =
  (task: boolean): Answers[string] =>
  ({ signLat, signLng, name, pageNo, pageSize }, world, { user }) => {
    const size = Number(pageSize) || 20
    // Pages count from 1: page 3 with 20 rows starts at index 40. A missing or zero size becomes
    // 20, a missing page number 1.
    const from = ((Number(pageNo) || 1) - 1) * size
    const dispatched = runningTasks(world, user!.id).flatMap(one => one.channelIds ?? [])
    // every other channel has a task from the start
    const hasTask = ({ id }: { id: string }) => /[13579]$/.test(id) || dispatched.includes(id)
    // Both filters run before the slice, or a page would come out short.
    return channelsNear(world, user!, signLat, signLng)
      .filter(channel => !task || hasTask(channel))
      .filter(channel => channel.name.includes(name ?? ''))
      .slice(from, from + size)
      .map(channel =>
        task ? { ...channel, dayTaskId: `day-${channel.id}`, weekTaskId: `week-${channel.id}` } : channel,
      )
  }
/**
 * The path keeps its first character, unlike in `patrol.ts`, because the tower photos are
 * addressed by setting it right behind `/static`.
 */
const keep = (world: World, call: Call) => keepUpload(world, call, 'tongdao')
/**
 * `canPaiZhao` is '1' only on the day of the check-in. The visit's `channelId` has to name an
 * existing channel, since `shown` cannot take undefined apart.
 */
const record = (world: World, { towers: _, ...visit }: ChannelVisit) => ({
  ...shown(channels(world).find(channel => channel.id === visit.channelId)!),
  ...visit,
  canPaiZhao: today(visit as ChannelVisit) ? '1' : '0',
})

extendWorld(world => {
  world.dictionaries.channel_unit = dict('t1:塔基', 't2:大号侧通道', 't3:小号侧通道')
  world.settings.tongdao_dianwei_flag = { value: '0' }
})
addMenus('巡视', 110, ['通道巡视', 'tongdaoXunshiForRenWuList'])

/**
 * Has to be read before the next statement replaces the handler; read later, it would be the new
 * handler, which would call itself without end.
 */
const towerCheck = pictureTypes.gtjy
// Moves the check-in point if `params.id` names a channel. Other uploads go on to the former
// handler, or just get an id if there was none.
pictureTypes.gtjy = (path, params, world, call) => {
  const channel = channels(world).find(one => one.id === params.id)
  if (!channel) return towerCheck ? towerCheck(path, params, world, call) : world.newId()
  const { jdgps, wdgps, gtid } = params
  const siginTowerNo = world.tower(gtid)?.towerNo ?? channel.siginTowerNo
  Object.assign(channel, { signLng: jdgps, signLat: wdgps, siginTower: gtid, siginTowerNo })
  return { status: '0' }
}

/** Channel patrol: the lists, the check-in, photos and clips, the towers of a channel, the records. */
export const answers: Answers = {
  'GET /xunshi/getTongdaoXunShiListForRenwu': list(true),
  'GET /xunshi/getTongdaoXunShiList': list(false),
  'GET /xunshi/getSigninTowerForTongdao': ({ channelId }, world) =>
    towersOf(world, channelId)?.map(({ id, towerNo }) => ({ towerId: id, towerNo })),
  'GET /bas/getDistance': replacing((params, world, _call, replaced) => {
    if (params.towerType !== '2') return replaced()
    const found = channels(world).find(channel => channel.id === params.id)!
    return Math.round(away(found, params.latitudeBaidu, params.longitudeBaidu))
  }),
  'GET /xunshi/checkDistanceFromTower': replacing((params, world, _call, replaced) => {
    if (!params.tongdaoFlag) return replaced()
    const found = channels(world).find(channel => channel.id === params.objId)!
    const left = Math.round(away(found, params.latitude, params.lontitude))
    // `left` is already rounded when it is compared: 499.4 m becomes 499 and passes, 499.6 m
    // becomes 500 and is refused.
    return left < rules.metres ? yes() : no(`您距离签到点还有${left}米，请靠近后再签到`, '1')
  }),
  'POST /xunshi/towerSignIn': replacing((params, world, call, replaced) => {
    if (!params.tdkhFlag) return replaced()
    const visit: ChannelVisit = {
      opid: world.newId(),
      channelId: params.channelId,
      opuserid: params.opuserid,
      opusername: params.username,
      intime: now(),
      inXxdz: params.addr,
      inJdGps: params.longitudeGps,
      inWdGps: params.latitudeGps,
      fileList: [{ fileid: world.newId(), filetype: '0', filepath: keep(world, call) }],
      towers: [],
    }
    channelVisits(world).unshift(visit)
    return yes({ opid: visit.opid })
  }),
  'POST /xunshi/getOlvuJobOpForTdkh': replacing(({ id }, world, _call, replaced) => {
    // No flag tells the two kinds of patrol apart here, so an id that fits no channel visit is
    // handed on.
    const visit = visitOf(world, id)
    return visit ? { ttop: record(world, visit) } : replaced()
  }),
  'POST /xunshi/uploadFile': ({ opid, type }, world, call) => {
    const filepath = keep(world, call)
    if (type === 'fenmian') {
      // With this type `opid` is the file id that the clip's own upload returned, not the id of a
      // patrol.
      const clip = channelVisits(world)
        .flatMap(visit => visit.fileList)
        .find(file => file.fileid === opid)
      if (!clip) return no('没有找到视频')
      Object.assign(clip, { fenmianPath: filepath })
      return yes()
    }
    const visit = visitOf(world, opid)
    if (!visit) return no('没有找到巡视记录')
    const fileid = world.newId()
    visit.fileList.push({ fileid, filetype: type === 'shipin' ? '2' : '1', filepath })
    return { status: '0', id: fileid }
  },
  'GET /xunshi/getTongdaokanhulist': ({ beginIntimeStr, endIntimeStr, opusername }, world, { user }) => {
    const team = new Set(world.people.filter(person => person.office.id === user!.office.id).map(person => person.id))
    return allVisits(world)
      .filter(({ intime, opuserid, opusername: name }) => {
        const day = intime.slice(0, 10)
        // Both ends of the period count. Days can be compared as text because their parts have
        // fixed widths: '2026-03-09' sorts before '2026-03-10'.
        return day >= beginIntimeStr && day <= endIntimeStr && team.has(opuserid) && name.includes(opusername ?? '')
      })
      .map(visit => record(world, visit))
  },

  'POST /xunshi/getTowerOpListByTdOpId': ({ id, channelId }, world, { origin }) => {
    // The answer covers the whole channel: towers without a photo get no `opid` and an empty
    // `videoFiles`, and an unknown visit reads like one without photos.
    const done = visitOf(world, id)?.towers ?? []
    return towersOf(world, channelId)?.map(({ id: towerId, towerName }) => {
      const visit = done.find(one => one.towerId === towerId)
      const videoFiles = visit?.photos.map(path => ({ imageURI: `${origin}/static${path}` })) ?? []
      return { id: towerId, towerName, opid: visit?.opid, videoFiles }
    })
  },
  'POST /xunshi/getPzlistForDwh': (_params, world) => yes(world.dictionaries.channel_unit),
  'POST /xunshi/saveFileForDwh': ({ dwhTdopId, opobjid, opid }, world, call) => {
    const visit = visitOf(world, dwhTdopId)
    if (!visit) return no('请先对通道签到')
    // The first photo's answer carries the entry's `opid`, and photos sent with it join that
    // entry. An `opid` that matches nothing opens a new one.
    let tower = visit.towers.find(one => one.opid === opid)
    if (!tower) {
      tower = { towerId: opobjid, opid: world.newId(), photos: [] }
      visit.towers.push(tower)
    }
    tower.photos.push(keep(world, call))
    return yes({ opid: tower.opid })
  },
}
