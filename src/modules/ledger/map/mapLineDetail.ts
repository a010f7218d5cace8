import { onScopeDispose, reactive, ref } from 'vue'
import { context } from '@/core/context'
import { busy, openPopup, toast } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { counted, pagedList, serverPage } from '@/kit/list'
import { loadOnce } from '@/kit/load'
import { createMap, type MapItem, type Mark, point } from '@/kit/map/map'
import { pictures } from '@/kit/map/pictures'

/** What a statistics screen is about: ids joined by ",", the first of them selected. */
export interface Selection {
  /** "line", "tower", or "office" for a maintenance station. */
  type?: string
  lineIds?: string
  towerIds?: string
  officeIds?: string
}
interface LineRecord {
  lineId: string
  lineName: string
  voltageGrade: string
  towerList?: { towerId: string; towerName: string; longitudeGps: string; latitudeGps: string }[]
}
interface Station {
  id: string
  name: string
  lng: string | number
  lat: string | number
}
export interface Found {
  id: string
  /** Its name stands in one of these three members. */
  name?: string
  lineName?: string
  towerName?: string
}

export const modes = {
  line: { viewType: 1, ids: 'lineIds', state: 'lineTzTj' },
  tower: { viewType: 2, ids: 'towerIds', state: 'towerTzTj' },
  office: { viewType: 3, ids: 'officeIds', state: 'deptTzTj' },
} as const
export type Kind = keyof typeof modes
const kindOf = (type = ''): Kind => (type === 'line' || type === 'tower' ? type : 'office')

/** From this zoom on towers and names are shown; from farther away they would cover each other. */
export const need_name_zoom = 15
/** The colours in which the grid's own charts draw the voltage grades. */
const gradeColors: Record<string, string> = {
  1000: '#0000e1',
  750: '#fa8000',
  500: '#fa0000',
  330: '#1e90ff',
  220: '#800080',
  110: '#d8345f',
  66: '#b87800',
  35: '#8a7400',
}
const white = { labelColor: 'white', front: false }
const yellow = { labelColor: '#FACC2E', front: true }
/** How a line (coloured by its voltage grade), a tower and a station look at rest, and highlighted. */
const looks = {
  line: (grade = '') => ({
    plain: { ...white, color: gradeColors[grade] ?? 'rgb(255,0,0)' },
    highlighted: { ...yellow, color: 'rgb(20,179,224)' },
  }),
  tower: () => ({
    plain: { ...white, picture: pictures.tower },
    highlighted: { ...yellow, picture: pictures.towerChosen },
  }),
  office: () => ({
    plain: { ...white, picture: pictures.office },
    highlighted: { ...yellow, picture: pictures.officeChosen },
  }),
}
/** Names differ at their end, where the number of a tower stands: a shortened name keeps its end. */
const short = (name = '') => (name.length > 10 ? `…${name.slice(-9)}` : name)

/**
 * The map below the statistics of a line, a tower or a station. It shares the selection with the panel: what is picked
 * in its search becomes the panel's subject, and `reload` fills the panel anew.
 */
export function mapLineDetail(item: Selection, reload: () => unknown) {
  /** What the screen is about. The map shows objects of the other kinds too. */
  const ownKind = kindOf(item.type)
  const { viewType } = modes[ownKind]
  const map = createMap({
    tapped(graphic, at, layer) {
      map.info = undefined
      if (!graphic || !layer) return
      const touched = layer.id as Kind
      const { id, name = '' } = graphic
      highlight(touched, graphic)
      const isSubject = touched === ownKind && item[modes[ownKind].ids] === id
      const links = isSubject ? [] : [{ text: '查看统计>>>', go: () => openStatistics(touched, id) }]
      map.info = { at: 'at' in graphic ? graphic.at : at, title: name, links }
    },
    rested({ zoomed }) {
      if (zoomed && ownKind !== 'office') layers.tower.show(map.zoom >= need_name_zoom)
    },
  })
  // names are shown from this zoom on
  const layers = {
    line: map.layer('line', need_name_zoom),
    tower: map.layer('tower', need_name_zoom),
    office: map.layer('office', need_name_zoom),
  }

  // ---- the highlight ----

  let selected: { kind: Kind; id: string } | undefined
  let flicker: ReturnType<typeof setInterval> | undefined
  function show({ kind, id }: { kind: Kind; id: string }, look: 'plain' | 'highlighted') {
    // the data of a line is its voltage grade
    const grade = layers[kind].items.get(id)?.data as string | undefined
    layers[kind].change(id, { ...looks[kind](grade)[look], hidden: false })
  }
  function clearHighlight() {
    clearInterval(flicker)
    if (selected) show(selected, 'plain')
    selected = undefined
  }
  onScopeDispose(() => clearInterval(flicker))
  function highlight(kind: Kind, { id }: MapItem) {
    clearHighlight()
    selected = { kind, id }
    show(selected, 'highlighted')
    if (kind !== 'line') return
    let toggles = 0
    flicker = setInterval(() => {
      if (++toggles > 6) return clearInterval(flicker)
      layers.line.change(id, { hidden: toggles % 2 === 1 })
    }, 300)
  }
  /** Shows an object of the map by its id. */
  function highLightedLocation(type: string | undefined, id = '') {
    const kind = kindOf(type)
    clearHighlight()
    const graphic = layers[kind].items.get(id)
    if (!graphic) return toast('暂无记录！', 'middle')
    highlight(kind, graphic)
    if ('path' in graphic) map.fit(graphic.path)
    else if ('at' in graphic) map.moveTo(graphic.at, need_name_zoom)
  }

  /** An object of the screen's own kind becomes its subject, another one opens its own screen. */
  function openStatistics(touched: Kind, id: string) {
    if (touched === ownKind) return dinwei(id)
    const { ids, state } = modes[touched]
    goto(state, { item: { type: touched, [ids]: id } })
  }

  // ---- what is drawn ----

  const mark = (kind: 'tower' | 'office', id: string, name: string, lng: unknown, lat: unknown): Mark[] => {
    const at = point(lng, lat)
    return at ? [{ id, at, name, label: short(name), ...looks[kind]().plain }] : []
  }
  function drawLine({ lineId: id, lineName: name, voltageGrade, towerList }: LineRecord) {
    const towers = asList(towerList).flatMap(tower =>
      mark('tower', tower.towerId, tower.towerName, tower.longitudeGps, tower.latitudeGps),
    )
    layers.tower.put(towers)
    const path = towers.map(tower => tower.at)
    if (!path.length) return
    const { plain } = looks.line(voltageGrade)
    layers.line.put([{ id, path, width: 3, name, label: short(name), data: voltageGrade, ...plain }])
  }
  /** Adds the objects of a selection to the map and shows the first of them. */
  const initData = (selection: Selection) =>
    busy('开始加载，请稍等！', async () => {
      const { ids } = modes[ownKind]
      const params = { userId: context.user.id, [ids]: selection[ids] }
      const url = ownKind === 'office' ? '/bas/findStation2' : '/bas/findLineByIds'
      const objects = asList(await httpBare<(LineRecord | Station)[]>({ method: 'get', url, params }))
      if (!objects.length) return toast('未找到对应的信息！', 'middle')
      for (const object of objects) {
        if ('lineId' in object) drawLine(object)
        else layers.office.put(mark('office', object.id, object.name, object.lng, object.lat))
      }
      // a line is seen first without its towers
      if (ownKind === 'line') layers.tower.show(false)
      highLightedLocation(ownKind, selection[ids]?.split(',')[0])
    })
  const loading = loadOnce(() => initData(item))

  // ---- the search ----

  const inputSearch = ref('')
  const searchList = pagedList<Found>(
    pageNo => {
      const params = { inputSearch: inputSearch.value, userid: context.user.id, viewType }
      const timeout = pageNo > 1 ? 15_000 : undefined
      const url = '/bas/findDataByInputSearch'
      return serverPage(pageNo, { method: 'get', url, params, timeout, success: null, paging: counted(10) })
    },
    { start: false },
  )
  const search = reactive({ inputSearch, searchList })
  async function openSearch() {
    void searchList.refresh()
    const id = await openPopup<string>(() => import('./SearchSheet.vue'), { search })
    if (id) dinwei(id)
  }
  /** The panel goes on to another subject, which the user has found by the search, or tapped. */
  function dinwei(id: string) {
    map.info = undefined
    const { ids } = modes[ownKind]
    // the map does not move to a line or tower that is drawn already, and highlights it only if it was tapped
    if (ownKind !== 'office' && !layers[ownKind].items.has(id)) void initData({ [ids]: id })
    item[ids] = id
    void reload()
    if (ownKind === 'office') highLightedLocation(ownKind, id)
    inputSearch.value = ''
  }

  return { map, loading, highLightedLocation, search, openSearch, dinwei }
}
