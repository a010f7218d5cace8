import { ref, watch } from 'vue'
import { context } from '@/core/context'
import { notice } from '@/core/feedback'
import { getPosition, type Position } from '@/core/position'
import { circuits } from '@/domain/flight/circuits'
import { fetchMachine, type Machine, towerAddresses } from '@/domain/flight/machine'
import { partsFor, specialised, tourPartsFor } from '@/domain/flight/parts'
import { lineUnlessNamed } from '@/domain/flight/towerList'
import { type Action, listScreen, type ListScreen, type ListTable, serverPage, whileFull } from '@/kit/list'
import { flight } from '@/plugins/flight'
import { rethrowFault } from '@/plugins/phone'
import { type OfferedTower, type RoutedTower, pointFlight } from '../requests'

/** A tower as the flight app takes it for a flight by hand. */
function flightTower(tower: OfferedTower) {
  const { id, towerNo, voltageGrade, towerProp, ttshFlag, ttshIds, ttshSide } = tower
  const values = {
    id,
    line_id: tower.lineId,
    tower_name: tower.towerName,
    line_name: tower.lineName,
    longitude_gps: tower.jdgps,
    latitude_gps: tower.wdgps,
    order_num: tower.orders,
    towerNo,
    voltageGrade,
    towerProp,
    ttshFlag,
    ttshIds,
    ttshSide,
  }
  const texts = Object.entries(values).map(([name, value]) => [name, String(value ?? '')])
  // the app gets the same altitude for every tower, whatever its height
  return { ...Object.fromEntries(texts), auto_flight: '0', altitude: 45 }
}

const professional = '1'

type Start = (machine: Machine, chosen: RoutedTower[]) => Promise<unknown>
interface NearTable extends Pick<ListTable<RoutedTower>, 'tabs'> {
  /** `major`, here and below, is the kind of patrol: `professional` or `specialised`. */
  title: (major: string) => string
  machineUrl: string
  /** The kind with which the list opens. */
  major: string
  /** Where a tab's towers are asked for, and by which `major`: here it may also be `pointFlight`. */
  source: (tab: string, major: string) => { url: string; major: string }
  /** The ways to hand towers to the flight app, the main one last. */
  starts: (tab: string, major: string) => Record<string, Start>
  /** Called for the row that was tapped, not for its other circuits, which are ticked with it. */
  tapped?: (tower: RoutedTower, ticked: boolean) => void
}

/** The towers around the pilot, to be ticked and flown without a plan. Nothing is read back from the flight app. */
function nearTowers({ title, machineUrl, source, starts, ...table }: NearTable) {
  const major = ref(table.major)
  /** The flight app's parameters for each kind of patrol. They name the kind, so those of one never serve the other. */
  const machines: Record<string, Machine | undefined> = {}
  const otherKind = () => (major.value === specialised ? professional : specialised)
  function changeKind() {
    major.value = otherKind()
    return screen.restart()
  }
  const { partners, tapped: tellOfPartners } = circuits<RoutedTower>(
    () => screen,
    tower => tower.id,
  )
  function startButton([label, launch]: [string, Start], isLast: boolean, chosen: RoutedTower[]): Action {
    function run() {
      const machine = machines[major.value]
      if (machine) void launch(machine, chosen).catch(rethrowFault)
      screen.ticks!.clear()
    }
    return { label, look: isLast ? 'main' : undefined, run }
  }
  let position: Position | undefined
  const screen: ListScreen<RoutedTower> = listScreen({
    ...table,
    title: () => title(major.value),
    // the server's menus open this list without a kind of patrol: the user changes to the other one here
    corner: () => ({ label: kindName(otherKind()), run: changeKind }),
    async pages({ pageNo, tab }) {
      const kind = major.value
      machines[kind] ??= await fetchMachine({ url: machineUrl }, { major: kind, ...towerAddresses() })
      if (!machines[kind]) return { refused: '服务器未返回无人机参数' }
      // from another position the server would leave out towers between two pages
      if (pageNo === 1 || !position) position = await getPosition({ approximate: true })
      // the server takes the GPS position under these names
      const { lontitude: longitudeBaidu, latitude: latitudeBaidu } = position
      const { url, ...asked } = source(tab, kind)
      const params = { longitudeBaidu, latitudeBaidu, ...asked }
      const paging = whileFull(12, { names: ['currentPage'] })
      return serverPage(pageNo, { method: 'get', url, params, success: null, paging })
    },
    key: tower => tower.id,
    row: tower => ({
      title: tower.towerName ?? tower.tower_name,
      right: String(tower.ttshFlag) === '1' ? '同塔多回' : '',
      lines: [lineUnlessNamed(tower.towerName ?? tower.tower_name, tower.lineName ?? tower.line_name)],
    }),
    ticks: {
      key: tower => tower.id,
      withoutAll: true,
      partners,
      tapped(tower) {
        tellOfPartners(tower)
        // there always is a tower: only a tap on "全选" comes without one, and this list has none (`withoutAll`)
        table.tapped?.(tower!, screen.ticks!.has(tower!))
      },
      actions: (chosen, tab) =>
        Object.entries(starts(tab, major.value)).map((way, at, { length }) =>
          startButton(way, at === length - 1, chosen),
        ),
      none: () => notice('请选择巡视杆塔...'),
    },
  })
  return screen
}

const byHand = '/machine/chooseTowerForWurenji'
const kindName = (major: string) => (major === specialised ? '专项机巡' : '专业机巡')

/** A flight by hand; `item` is the kind of patrol. */
export const uavTourCtrl = ({ item = professional }: { item?: string }) =>
  nearTowers({
    title: kindName,
    machineUrl: '/machine/getMachine',
    major: item,
    source: (_tab, major) => ({ url: byHand, major }),
    starts: (_tab, major) => ({
      开始巡视: (machine, chosen) =>
        flight.manual({
          ...machine,
          towers: chosen.map(tower => ({ ...flightTower(tower), ...tourPartsFor(machine, tower, major), major })),
        }),
    }),
  })

/** Flights on the towers' stored routes, or by hand. */
export function autoPointFlightCtrl({ item: major = professional }: { item?: string }) {
  /**
   * The towers that were tapped. The other circuits on their structures are ticked with them, but not handed to the
   * flight app: one route flies them all.
   */
  let tappedIds: string[] = []
  const onlyTapped = (chosen: RoutedTower[]) => tappedIds.flatMap(id => chosen.find(tower => tower.id === id) ?? [])
  /** Empty until the pilot edits routes: from then on the flight app is told who he is. */
  let editor = {}

  const onRoutes: Record<string, Start> = {
    更新航线(machine, chosen) {
      editor = { user: context.user }
      return flight.updateRoute({ ...machine, ...editor, towers: onlyTapped(chosen) })
    },
    自主飞行: (machine, chosen) => flight.autonomous({ ...machine, ...editor, towers: onlyTapped(chosen) }),
  }
  const manual: Record<string, Start> = {
    手动飞行(machine, chosen) {
      const towers = chosen.map(tower => ({
        ...flightTower(tower),
        ...partsFor(machine, tower, pointFlight),
        major: pointFlight,
      }))
      return flight.manual({ ...machine, ...editor, towers })
    },
  }
  const routeTab = '1'
  const screen: ListScreen<RoutedTower> = nearTowers({
    title: kind => (kind === specialised ? '定点飞行(专项)' : '定点飞行'),
    machineUrl: '/autoFlight/getMachine',
    major,
    tabs: {
      items: [
        { code: routeTab, label: '自主飞行' },
        { code: '2', label: '手动飞行' },
      ],
    },
    source: tab =>
      tab === routeTab
        ? { url: '/autoFlight/getPointFlightTower', major: pointFlight }
        : { url: byHand, major: professional },
    starts: tab => (tab === routeTab ? onRoutes : manual),
    tapped({ id }, ticked) {
      if (ticked) tappedIds.push(id)
    },
  })
  // a tap counts as long as its tick stands
  watch(
    () => screen.ticks!.chosen,
    chosen => {
      tappedIds = tappedIds.filter(id => chosen.some(tower => tower.id === id))
    },
    { flush: 'sync' },
  )
  return screen
}
