import { type RowOf, table } from '@/core/tables'

/** The real positions of plans' towers, as pilots have measured them without a network. They go up with the flights. */
export const towerChecks = table(
  'bas_tower_change_info',
  {
    id: 'id',
    line_id: 'text',
    tower_id: 'text',
    line_name: 'text',
    tower_no: 'text',
    check_time: 'text',
    /** As the plan had it, and as it was measured. */
    longitude_gps: 'text',
    latitude_gps: 'text',
    now_longitude_gps: 'text',
    now_latitude_gps: 'text',
    distance: 'text',
    check_user: 'text',
    check_user_name: 'text',
    tower_sh_flag: 'text',
    tower_sh_ids: 'text',
    pic_url: 'text',
  },
  { indexes: [['check_user']] },
)
export type TowerCheckRow = RowOf<typeof towerChecks>
