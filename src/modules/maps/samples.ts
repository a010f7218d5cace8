/*
 * Supplies the sample parameters or table rows with which the map screens can be opened: boards
 * with demo staff, area lists and records, and tracks. It shares one helper for the user's
 * position and one finished track.
 */
import { onlineStaff } from '../../../demo/maps/staff'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const at = (empName: string) => ({ lontitude: '117.05', latitude: '36.66', empName })
/**
 * A row for BAS_C_MAP_PLACEMARK, which guijiList gets below instead of params.
 */
const finished = {
  id: 'g-kept',
  user_id: 'u-wangfang',
  status: '0',
  type: 5,
  name: '泉东线012号北坡小路',
  target_tower_id: 'l-qd-012',
  target_tower_name: '220kV泉东线012号杆塔',
  start_time: '2026-12-21 08:40:00',
  start_addr: '泉城市历山区东沟村口',
  distance_all: 1520,
  long_time: 2135,
  public_flag: '1',
  total_climb: 86,
}

export const samples: Samples<typeof screens> = {
  position: {
    params: world => ({ item: { position: at('王芳'), towers: [], users: onlineStaff(world, { unitId: 'o-1' }) } }),
  },
  position_shenji: {
    as: 'gaolin',
    // Same place as the sample above, but opened as gaolin, with staff picked by shenjiFlag and
    // not by unit.
    params: world => ({ item: { position: at('高琳'), towers: [], users: onlineStaff(world, { shenjiFlag: '1' }) } }),
  },
  bascTowerAreaList: { params: { item: 'tree' } },
  bascTowerAreaRecordList: { params: { item: 'area-1' } },
  basCTowerAreaRecordReport: { as: 'liwei', params: { item: 'area-1' } },
  basCTowerAreaRecordDerails: { params: { item: 'area-1-record-1' } },
  guijiList: { rows: { BAS_C_MAP_PLACEMARK: [finished] } },
  guijishow: { params: { root_guijiTower: { id: 'l-qd-003' } } },
}
