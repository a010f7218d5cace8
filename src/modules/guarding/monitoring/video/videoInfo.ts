import { onScopeDispose, reactive, ref } from 'vue'
import { uriText } from '@/core/decodedTwice'
import { loading } from '@/core/feedback'
import { type Answer, http, httpBare, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { goHome } from '@/core/screens'
import { getAppSetting } from '@/core/settings'
import { type FilterMenu, pickOrAll } from '@/kit/filter/menus'
import { listScreen, type ListScreen, type RowLook, serverPage, whileFull } from '@/kit/list'
import { askedAhead } from '@/kit/load'
import { playStream } from '@/plugins/stream'

interface Camera {
  id: string
  name?: string
  lineId?: string
  /** The id of the camera's login. */
  uid: string
  cameraNo: string
  /** The server of the camera's stream, as "http://host". */
  ip: string
}
interface Entry {
  id: string
  name: string
}
interface TowerList {
  bList?: { basCTower: { id: string; towerName: string } }[]
}
const get = <T>(path: string, params?: Params) => httpBare<T>({ method: 'get', url: `/video/${path}`, params })

function stateLook(isOnline?: boolean): RowLook {
  if (isOnline === undefined) return {}
  return isOnline ? { right: '在线', tone: 'good' } : { right: '离线' }
}

/** "http://host" becomes "rtmp://host:11935/live/…". */
const streamOf = ({ ip, cameraNo }: Pick<Camera, 'ip' | 'cameraNo'>) => `rtmp${ip.slice(4)}:11935/live/${cameraNo}`

/** The cameras on the towers, whose live pictures the phone's own player shows. */
export function videoInfoCtrl() {
  const videoServer = askedAhead(async () => (await getAppSetting('video'))?.value ?? '')
  const chosen = reactive({
    /** The line hides loaded cameras of other lines. Unlike the others, it is no part of the request. */
    line: null as Entry | null,
    tower: null as Entry | null,
    type: null as Entry | null,
    company: null as Entry | null,
  })
  /** Whether each camera is online, by its id. */
  const statuses = ref(new Map<string, boolean>())
  /** The logins to cameras that the server has made for the user. They end when others take their place, and when he leaves. */
  let logins: Record<string, unknown> = {}
  let hasLeft = false
  function endLogins(logins: object) {
    const map = Object.entries(logins).map(([key, value]) => `${key}_${value},`)
    http({ method: 'get', url: '/video/logout', params: { map: map.join('') }, quiet: true }).catch(() => {})
  }
  onScopeDispose(() => {
    hasLeft = true
    endLogins(logins)
  })

  async function findVideoStatus() {
    const entries = asList(await get<{ id: string; status: string | number }[]>('findVideoStatus'))
    statuses.value = new Map(entries.map(({ id, status }) => [id, String(status) === '1']))
  }
  const screen: ListScreen<Camera> = listScreen<Camera>({
    title: '实时视频',
    back: goHome,
    empty: '暂无摄像头',
    search: { placeholder: '摄像头名称', finds: ({ name }, text) => (name ?? '').includes(text) },
    pulled() {
      screen.text = ''
    },
    // a page has 600 cameras: the next page takes its place
    replaces: true,
    async pages({ pageNo }) {
      const page = await serverPage<Camera>(pageNo, {
        method: 'get',
        url: '/video/findVideoList',
        params: {
          towerId: chosen.tower?.id,
          riskId: chosen.type?.id,
          companiesId: chosen.company?.id,
          // a search looks through the loaded page on the phone: only a further page is asked for with its text
          name: pageNo > 1 && screen.text ? uriText(screen.text) : undefined,
        },
        success: '1',
        rowsIn: 'basCVideos',
        paging: whileFull(600, { names: ['currentPage', 'pageNum'] }),
        took(answer) {
          const former = logins
          logins = (answer as Answer<{ map?: typeof logins } | undefined>).t?.map ?? logins
          const over = Object.entries(former).filter(([key, value]) => logins[key] !== value)
          if (over.length) endLogins(Object.fromEntries(over))
          // logging in to all cameras takes the server some time, and the user may have left meanwhile
          if (hasLeft) endLogins(logins)
        },
      })
      void findVideoStatus()
      return page
    },
    shows: ({ lineId }) => !chosen.line || lineId === chosen.line.id,
    row: ({ id, name }) => ({ title: name, ...stateLook(statuses.value.get(id)) }),
    open: openCamera,
  })

  async function openCamera({ ip, uid, cameraNo }: Camera) {
    const url = await loading(videoServer)
    // the player waits for the stream by itself, and tells the user when it does not come
    playStream([streamOf({ ip, cameraNo }), url, uid, cameraNo].join(',')).catch(() => {})
    await loading(() => get('openCamera', { url, uid, cameraNo }))
  }

  function reload(choice: Partial<typeof chosen>) {
    Object.assign(chosen, choice)
    screen.text = ''
    return screen.restart()
  }
  /** Lets the user choose one of the entries, and loads the cameras anew if it is another than before. */
  async function narrow(key: 'tower' | 'type' | 'company', title: string, entries: Entry[]) {
    const entry = await pickOrAll(title, entries, ({ name }) => name)
    const hasClosed = entry === undefined
    const isSame = !!entry && entry.id === chosen[key]?.id
    if (hasClosed || isSame) return
    await reload({ [key]: entry })
  }
  async function chooseLine() {
    const { lineList } = await loading(() => get<{ lineList?: { id: string; lineName: string }[] }>('findLineList'))
    const line = await pickOrAll('线路', asList(lineList), ({ lineName }) => lineName, '全部线路')
    if (line === undefined) return
    const isOther = line?.id !== chosen.line?.id
    chosen.line = line && { id: line.id, name: line.lineName }
    // a tower of the former line would leave no camera in the list
    if (isOther && chosen.tower) await reload({ tower: null })
    const params = { lineId: line?.id ?? '' }
    const { bList } = await loading(() => get<TowerList>('findTowerListByLine', params))
    const towers = asList(bList).map(({ basCTower: { id, towerName } }) => ({ id, name: towerName }))
    await narrow('tower', '杆塔', towers)
  }
  async function chooseType() {
    const { bTypes } = await loading(() => get<{ bTypes?: Entry[] }>('findBasCVideoTypeList'))
    await narrow('type', '摄像头类型', asList(bTypes))
  }
  async function chooseCompany() {
    const { bCompanies } = await loading(() => get<{ bCompanies?: Entry[] }>('findBasCVideoConpanyList'))
    await narrow('company', '厂家', asList(bCompanies))
  }
  const menus = (): FilterMenu[] => [
    { name: '线路杆塔', chosen: (chosen.tower ?? chosen.line)?.name, open: chooseLine },
    { name: '类型', chosen: chosen.type?.name, open: chooseType },
    { name: '厂家', chosen: chosen.company?.name, open: chooseCompany },
  ]
  return { screen, menus }
}
