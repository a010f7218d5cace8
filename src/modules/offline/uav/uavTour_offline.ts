import { context } from '@/core/context'
import { DatabaseFailed } from '@/core/database'
import { alert, notice } from '@/core/feedback'
import { setting } from '@/core/locals'
import { getPosition } from '@/core/position'
import { isRenewing } from '@/core/renewal'
import { localDictItems } from '@/domain/baseData/baseData'
import { circuits } from '@/domain/flight/circuits'
import { ofUser } from '@/domain/flight/machine'
import { partsFor, specialised } from '@/domain/flight/parts'
import { addColumAction } from '@/domain/local/flights'
import { distanceBand, type LocalTower, nearestOfCompany, towers } from '@/domain/local/towers'
import { listScreen, type ListScreen } from '@/kit/list'
import { flight } from '@/plugins/flight'
import { rethrowFault } from '@/plugins/phone'

type Listed = LocalTower & { metres: number }

/** A tower as the flight app takes it. If ticked `singly`, not by "全选", it has texts for values, and an altitude. */
function flightTower(tower: LocalTower, singly: boolean) {
  const { id, line_id, tower_name, line_name, longitude_gps, latitude_gps, order_num } = tower
  const { voltage_grade: voltageGrade, towerProp, ttshFlag, ttshIds } = tower
  const place = { id, line_id, tower_name, line_name, longitude_gps, latitude_gps, order_num }
  const members = Object.entries({ ...place, voltageGrade, towerProp, ttshFlag, ttshIds })
  const written = (value?: string | number) => (singly ? String(value ?? '') : (value ?? null))
  const values = Object.fromEntries(members.map(([name, value]) => [name, written(value)]))
  return { ...values, auto_flight: '0', ...(singly && { altitude: 45 }) }
}

/** The parameters that were downloaded; without them nothing can be flown. */
function getmachine(major: string) {
  const stored = setting('machineParams_uav')
  // 1: a new flight
  if (stored) return { ...ofUser(stored), type: 1, config: { ...stored.config, major } }
  void alert(
    '温馨提示',
    '无人机巡视所需配置信息未加载好，无法使用离线模式,请在有网络的情况下进入到在线下专业机巡功能页面一次',
  )
}

/** The tower table holds the code of a voltage grade, but parts are chosen by its name ("800kV"). */
async function withGrades(rows: Listed[]) {
  const grades = await localDictItems('VOLTAGE_GRADE')
  const nameOf = (code?: string) => grades.find(({ value }) => value === code)?.label ?? code
  return rows.map(row => ({ ...row, voltage_grade: nameOf(row.voltage_grade) }))
}
async function loadData(): Promise<Listed[]> {
  const { companyId } = context.user
  const quiet = isRenewing()
  try {
    if (!(await towers.one({ company_id: companyId }))) return []
    return await withGrades(await nearestOfCompany(companyId, await getPosition({ quiet }), 100))
  } catch (failure) {
    if (!(failure instanceof DatabaseFailed)) throw failure
    console.warn('towers not read', failure)
    return []
  }
}

/** A pilot ticks towers near him and hands them to the flight app. `item` "2" is the specialised patrol. */
export function uavTour_offlineCtrl({ item: major = '1' }: { item?: string }) {
  // the flight app may be an older one, whose table of flights lacks the columns for towers of several circuits
  void addColumAction()
  const machine = getmachine(major)
  /** Whether the last tap was on a single tower, not on "全选". */
  let singly = false

  const { partners, tapped } = circuits<Listed>(
    () => screen,
    tower => tower.id,
  )

  function uavFlay(chosen: Listed[]) {
    if (!machine) return
    const flown = chosen.map(tower => ({
      ...flightTower(tower, singly),
      ...partsFor(machine, { ...tower, voltageGrade: tower.voltage_grade }, major),
      major,
      offlineFlag: 1,
    }))
    void flight.manual({ ...machine, towers: flown }).catch(rethrowFault)
    screen.ticks!.clear()
  }

  const screen: ListScreen<Listed> = listScreen({
    title: major === specialised ? '专项机巡（离线）' : '专业机巡（离线）',
    pages: () =>
      loadData().catch(failure => {
        // the old rows show distances from another place
        screen.list.rows = []
        throw failure
      }),
    empty: '本机还没有杆塔，请联网后在“杆塔下载”中下载',
    row: tower => ({
      title: tower.tower_name,
      right: distanceBand(tower.metres),
      tone: 'main',
      lines: [tower.line_name],
    }),
    ticks: {
      key: tower => tower.id,
      partners,
      // "全选" is on until the next tap on it, whatever is ticked and unticked between
      allStaysOn: true,
      tapped(tower) {
        singly = !!tower
        tapped(tower)
      },
      actions: chosen => [{ label: '开始巡视', look: 'main', run: () => uavFlay(chosen) }],
      none: () => notice('请选择巡视杆塔...', 500),
    },
  })
  return screen
}
