import { type RowOf, table } from '@/core/tables'

/** A fault of a line, as the control centre has registered it. */
export const faultRegister = table(
  'olvu_fault_register',
  {
    id: 'id',
    user_id: 'text',
    line_id: 'text',
    line_name: 'text',
    /** The first and the last tower of the stretch it is thought to lie in. */
    tower_st: 'text',
    tower_no_st: 'text',
    tower_ed: 'text',
    tower_no_ed: 'text',
    fault_time: 'text',
    fault_weather: 'text',
    reclosing_pole: 'text',
    wave_recording: 'text',
    distributed: 'text',
    fault_bas_info: 'text',
    category: 'text',
    dispatch: 'text',
    briefing: 'text',
    fault_status: 'text',
    status: 'text',
  },
  { indexes: [['id']] },
)
export type LocalFault = RowOf<typeof faultRegister>

/** An order to search for a fault, and what the search found. */
export const faultOrders = table(
  'olvu_fault_patrol',
  {
    id: 'id',
    /** Whose it is, and on which deployment. */
    account: 'text',
    user_id: 'text',
    fault_id: 'text',
    patrol_no: 'text',
    sender: 'text',
    sender_name: 'text',
    task_person: 'text',
    task_person_name: 'text',
    car_num: 'text',
    sign_time: 'text',
    patrol_status: 'text',
    fault_found: 'text',
    spot_weather: 'text',
    profile: 'text',
    patrol_user: 'text',
    start_time: 'text',
    /** "3": done here, and waiting for its upload. */
    status: 'text',
  },
  { indexes: [['id'], ['account', 'status']] },
)
export type LocalFaultOrder = RowOf<typeof faultOrders>

/** The towers that an order's search names, in sections of neighbours. */
export const faultTowers = table(
  'olvu_patrol_towers',
  {
    id: 'id',
    patrol_id: 'id',
    tower_id: 'id',
    tower_no: 'text',
    section: 'integer',
  },
  { indexes: [['patrol_id']] },
)

export const faultFiles = table(
  'olvu_fault_files',
  {
    id: 'id',
    /** The order, not the fault. */
    fault_id: 'id',
    file_path: 'text',
    file_name: 'text',
    order_num: 'integer',
    user_id: 'text',
  },
  { indexes: [['fault_id']] },
)
