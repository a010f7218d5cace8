import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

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
  guijiList: { rows: { BAS_C_MAP_PLACEMARK: [finished] } },
  guijishow: { params: { root_guijiTower: { id: 'l-qd-003' } } },
}
