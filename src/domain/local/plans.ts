import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { type RowOf, table } from '@/core/tables'

/** Which plan types are walked ("1": the tower or the corridor, each normal or special), and which flown ("2"). */
export const planTypes = { '1': ['1', '4', '5', '6'], '2': ['2', '3'] } as const
export type PatrolKind = keyof typeof planTypes

/** Two kinds of row: downloaded day plans, which have a `plan_type`, and towers of today's tasks, which have none. */
export const dayTasks = table(
  'WH_TASK_DAY',
  {
    id: 'id',
    user_id: 'text',
    work_id: 'text',
    type: 'text',
    optime: 'text',
    /** Of a plan: "0" as downloaded, "1" opened again, "2" finished. */
    status: 'text',

    // a plan
    plan_type: 'text',
    name: 'text',
    type_name: 'text',
    office_name: 'text',
    work_user: 'text',
    mobile_number: 'text',
    operation_period: 'text',
    /** How many towers it has, and how many of them are done. */
    plan_tower_num: 'integer',
    c_tower_num: 'integer',
    /** See `withdrawnPlans.ts`. */
    withdrawn: 'text',

    // a task's tower
    tower_id: 'text',
    tower_name: 'text',
    tower_no: 'text',
    line_id: 'text',
    line_name: 'text',
    voltage_grade: 'text',
    longitude_gps: 'text',
    latitude_gps: 'text',
    longitude_gb: 'text',
    latitude_gb: 'text',
    longitude_baidu: 'text',
    latitude_baidu: 'text',
    order_num: 'integer',
    workContent: 'text',
    workType: 'text',
    remark: 'text',
    reason: 'text',
    xjopid: 'text',
    ismyflag: 'text',
  },
  { indexes: [['id'], ['user_id', 'plan_type']] },
)
export type DayTask = RowOf<typeof dayTasks>

/** The towers of the user's tasks of today. */
export const tasksOfToday = () =>
  dayTasks.select(`WHERE user_id = ? AND coalesce(plan_type, '') = '' AND instr(optime, ?) > 0 ORDER BY rowid`, [
    context.user.id,
    getNowDate(),
  ])

/** How far a plan's tower is: its position was checked, its visit has begun, or has ended. */
export const towerStatus = { toPatrol: '0', begun: '1', done: '2', checked: '3' } as const
export const planTowers = table(
  'WH_TASK_DAY_TOWERS',
  {
    id: 'id',
    day_task_id: 'id',
    tower_id: 'id',
    user_id: 'text',
    /** The plan's `PatrolKind`. */
    type: 'text',
    plan_type: 'text',
    /** See `towerStatus`. A tower without a status is `toPatrol` too. */
    status: 'text',
    tower_name: 'text',
    tower_no: 'text',
    line_id: 'text',
    line_name: 'text',
    voltageGrade: 'text',
    order_num: 'integer',
    longitude_gps: 'text',
    latitude_gps: 'text',
    ttsh_flag: 'text',
    ttsh_ids: 'text',
    towerProp: 'text',
    towerPropStr: 'text',
  },
  { indexes: [['day_task_id', 'tower_id'], ['user_id']] },
)
export type PlanTower = RowOf<typeof planTowers>
