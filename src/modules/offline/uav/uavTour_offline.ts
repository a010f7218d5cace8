import { context } from '@/core/context'
import { DatabaseFailed } from '@/core/database'
import { alert, notice, showToastTop } from '@/core/feedback'
import { setting } from '@/core/locals'
import { getPosition } from '@/core/position'
import { addColumAction } from '@/domain/local/flights'
import { distanceBand, type LocalTower, nearestOfCompany, towers } from '@/domain/local/towers'
import { type ListScreen, listScreen } from '@/kit/list/listScreen'
import { flight } from '@/plugins/flight'
import { givenUp } from '@/plugins/phone'

/** The parts to photograph, by the kind of patrol and of tower; only the flight app looks inside. */
type PartLists = Partial<Record<'zxPart' | 'zlPart' | 'zlPart_nz' | 'jlPart' | 'jlPart_nz' | 'part_tt', unknown>>
type Listed = LocalTower & { metres: number }

const specialised = '2'
const directCurrent = ['510kV', '800kV', '1100kV']
function partsOf(tower: LocalTower, major: string): keyof PartLists {
  if (major === specialised) return 'zxPart'
  const line = directCurrent.includes(tower.voltage_grade ?? '') ? 'zlPart' : 'jlPart'
  return tower.towerProp === '2' ? `${line}_nz` : line
}

/** A tower as the flight app takes it. Ticked one by one, its values are texts and it has an altitude. */
function flightTower(tower: LocalTower, singly: boolean) {
  const { id, line_id, tower_name, line_name, longitude_gps, latitude_gps, order_num } = tower
  const { voltage_grade: voltageGrade, towerProp, ttshFlag, ttshIds } = tower
  const where = { id, line_id, tower_name, line_name, longitude_gps, latitude_gps, order_num }
  const values = Object.entries({ ...where, voltageGrade, towerProp, ttshFlag, ttshIds }).map(
    ([name, value]) => [name, singly ? String(value ?? '') : (value ?? null)] as const,
  )
  return { ...Object.fromEntries(values), auto_flight: '0', ...(singly && { altitude: 45 }) }
}

/** The parameters that were downloaded; without them nothing can be flown. */
function getmachine(major: string) {
  const stored: { config?: object; partAll?: PartLists } | undefined = setting('machineParams_uav')
  if (stored) return { ...stored, type: 1, config: { ...stored.config, major } }
  void alert(
    '温馨提示',
    '无人机巡视所需配置信息未加载好，无法使用离线模式,请在有网络的情况下进入到在线下专业机巡功能页面一次',
  )
}

async function loadData(): Promise<Listed[]> {
  const { companyId } = context.user
  try {
    if (!(await towers.one({ company_id: companyId }))) return []
    return await nearestOfCompany(companyId, await getPosition(), 100)
  } catch (failure) {
    if (!(failure instanceof DatabaseFailed)) throw failure
    console.warn('towers not read', failure)
    return []
  }
}

/** A pilot ticks towers near him and hands them to the flight app. `item` "2" is the specialised patrol. */
export function uavTour_offlineCtrl({ item: major = '1' }: { item?: string }) {
  void addColumAction()
  const machine = getmachine(major)
  /** Whether the last tap was on one tower, or on "全选". */
  let singly = false

  const otherCircuits = ({ id }: Listed) =>
    screen.rows.filter(other => other.ttshIds?.split(',').some(named => named.trim() === id))
  function tapped(tower?: Listed) {
    singly = !!tower
    if (!tower || !otherCircuits(tower).length) return
    showToastTop(screen.ticks!.has(tower) ? '已同步选择了同塔多回杆塔...' : '已同步取消了同塔多回杆塔...')
  }

  function uavFlay(chosen: Listed[]) {
    if (!machine) return
    const { partAll = {} } = machine
    const flown = chosen.map(tower => ({
      ...flightTower(tower, singly),
      opParts: partAll[partsOf(tower, major)],
      ...(tower.ttshFlag === '1' && { opParts_tt: partAll.part_tt }),
      major,
      offlineFlag: 1,
    }))
    void flight.manual({ ...machine, towers: flown }).catch(givenUp)
    screen.ticks!.clear()
  }

  const screen: ListScreen<Listed> = listScreen({
    title: major === specialised ? '专项机巡（离线）' : '专业机巡（离线）',
    pages: () =>
      loadData().catch(failure => {
        // distances from where the user stood before would mislead him
        screen.list.rows = []
        throw failure
      }),
    empty: '本机还没有杆塔，请联网后在“杆塔下载”中下载',
    row: tower => ({ title: tower.tower_name, right: distanceBand(tower.metres), lines: [tower.line_name] }),
    ticks: {
      key: tower => tower.id,
      partners: otherCircuits,
      allIsSwitch: true,
      tapped,
      actions: chosen => [{ label: '开始巡视', look: 'main', run: () => uavFlay(chosen) }],
      none: () => notice('请选择巡视杆塔...', 500),
    },
  })
  return screen
}
