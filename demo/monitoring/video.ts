/*
 * Answers for live video, with one video camera derived from each tower device. Nothing is stored:
 * the cameras are worked out again for each request, and their numbers follow from the order of
 * the devices. The list leaves out whether a camera is offline, which the status request reports
 * separately under the same ids.
 */
import { type Answers, no, yes } from '../answers'
import { addMenus } from '../menus'
import { extendWorld, type World } from '../world'
import { devices } from './deviceStore'

addMenus('线路监控', 1540, ['实时视频', 'videoInfo'])
extendWorld(({ settings }) => {
  settings.video = { value: '127.0.0.1:9000' }
})

const types = [
  { id: 'vt-1', name: '球机' },
  { id: 'vt-2', name: '枪机' },
]
const companies = [
  { id: 'vc-1', name: '泉城视讯' },
  { id: 'vc-2', name: '岱东电子' },
]
/**
 * Device 0 becomes uid 1000 with number 37010001, type vt-1 and company vc-2; device 1 becomes uid
 * 1001 with number 37010002, type vt-2 and company vc-1. Inserting a device earlier in the list
 * would shift these values for those after it, while the id depends on the tower and stays.
 */
const cameras = (world: World) =>
  devices(world).map(({ lineId, lineName, towerId, towerNo, offline }, at) => ({
    id: `video-${towerId}`,
    name: `${lineName}${towerNo}号${types[at % 2].name}`,
    lineId,
    towerId,
    offline,
    uid: String(1000 + at),
    cameraNo: `${3701}${String(at + 1).padStart(4, '0')}`,
    ip: 'http://video.demo',
    type: types[at % 2].id,
    company: companies[at % 3 ? 0 : 1].id,
  }))

/** Live pictures of the cameras on the towers. */
export const answers: Answers = {
  'GET /video/findVideoList'({ towerId, riskId, name = '', companiesId, currentPage, pageNum }, world) {
    if (!currentPage || !pageNum) return no('参数不完整', '0')
    const found = cameras(world).filter(
      camera =>
        (!towerId || camera.towerId === towerId) &&
        (!riskId || camera.type === riskId) &&
        (!companiesId || camera.company === companiesId) &&
        camera.name.includes(decodeURI(name)),
    )
    // Pages count from 1, so page 2 with a size of 10 starts at index 10. The check above keeps a
    // missing number from turning this into NaN.
    const from = (Number(currentPage) - 1) * Number(pageNum)
    const basCVideos = found
      .slice(from, from + Number(pageNum))
      .map(({ offline: _, type: _t, company: _c, ...camera }) => camera)
    return yes({ basCVideos, map: { 1: 'login-a', 2: 'login-b' } }, '1')
  },
  'GET /video/findVideoStatus': (_, world) =>
    cameras(world).map(({ id, offline }) => ({ id, status: offline ? 0 : 1 })),
  'GET /video/findLineList': (_, world) => ({
    lineList: world.lines.map(({ id, name: lineName }) => ({ id, lineName })),
  }),
  'GET /video/findBasCVideoTypeList': () => ({ bTypes: types }),
  'GET /video/findBasCVideoConpanyList': () => ({ bCompanies: companies }),
  'GET /video/findTowerListByLine': ({ lineId }, world) => ({
    bList: cameras(world)
      .filter(camera => !lineId || camera.lineId === lineId)
      .map(({ towerId: id }) => ({ basCTower: { id, towerName: world.tower(id)!.towerName } })),
  }),
  'GET /video/openCamera': ({ url, uid, cameraNo }) => (url && uid && cameraNo ? yes() : no('参数不完整')),
  'GET /video/logout': () => yes(),
}
