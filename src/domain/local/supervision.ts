import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { type RecordFor, type RowOf, table } from '@/core/tables'

/** The day plans of technical supervision: at which towers something is to be measured, and what. */
export const supervisionPlans = table(
  'jsjd_plan_day',
  {
    id: 'id',
    name: 'text',
    plan_month_id: 'text',
    project_id: 'text',
    project_name: 'text',
    work_date: 'text',
    dept_id: 'text',
    dept_name: 'text',
    detection_type: 'text',
    detection_name: 'text',
    /** "1" a regular detection, else one that is repeated. */
    work_type: 'text',
    work_name: 'text',
    /** How many towers it has, and how many of them were done when it came. */
    tower_number: 'integer',
    yxs_tower_number: 'integer',
    line_id: 'text',
    line_name: 'text',
    user_id: 'text',
    /** See `withdrawnPlans.ts`. */
    withdrawn: 'text',
  },
  { indexes: [['user_id']] },
)
export type SupervisionPlan = RowOf<typeof supervisionPlans>
const planMembers = {
  ...supervisionPlans.membersWithout('user_id', 'withdrawn'),
  work_date: 'workDateStr',
  dept_name: 'companyName',
  // the server sends no name for the type
  detection_name: 'detectionType',
  work_type: 'planType',
  work_name: 'planTypeName',
  tower_number: 'towerNumbers',
  yxs_tower_number: 'yxsTowerNums',
} as const

export const supervisionTowers = table(
  'jsjd_day_towers',
  {
    id: 'id',
    plan_day_id: 'id',
    tower_id: 'text',
    tower_name: 'text',
    tower_no: 'text',
    order_num: 'integer',
    jd_gps: 'text',
    wd_gps: 'text',
    tower_prop: 'text',
    voltageGrade: 'text',
    towerPropStr: 'text',
    ttsh_flag: 'text',
    ttsh_ids: 'text',
    dept_id: 'text',
    dept_name: 'text',
    line_name: 'text',
    user_id: 'text',
  },
  { indexes: [['plan_day_id']] },
)
const towerMembers = supervisionTowers.membersWithout('plan_day_id', 'user_id')

/** What is recorded at each tower. Type "5" takes a number, every other type one of the parameter's values. */
export const parameters = table(
  'jsjd_parameters_set',
  {
    id: 'id',
    /** The plan that the server's parameter names. */
    plan_day_id: 'text',
    parameters_name: 'text',
    parameters_no: 'text',
    parameters_type: 'text',
    is_value: 'text',
    parameters_unit: 'text',
    is_required: 'text',
    order_no: 'integer',
    user_id: 'text',
  },
  { indexes: [['plan_day_id']] },
)
const parameterMembers = {
  ...parameters.membersWithout('user_id'),
  parameters_name: 'parameterName',
  parameters_no: 'parameterNo',
  parameters_type: 'parameterType',
  parameters_unit: 'parameterUnit',
  order_no: 'orderNum',
} as const

export const parameterValues = table(
  'jsjd_parameters_value',
  {
    id: 'id',
    parameters_id: 'text',
    name: 'text',
    type: 'text',
    p_value: 'text',
    order_no: 'integer',
    user_id: 'text',
  },
  { indexes: [['parameters_id']] },
)
const valueMembers = {
  ...parameterValues.membersWithout('user_id'),
  p_value: 'pvalue',
  order_no: 'orderNum',
} as const

export type SentSupervisionPlan = RecordFor<typeof planMembers> & { id: string }
export type SentSupervisionTower = RecordFor<typeof towerMembers>
type SentValue = RecordFor<typeof valueMembers>
export type SentParameter = RecordFor<typeof parameterMembers> & { paramlValueList?: SentValue[] }

/** Stores a plan, in place of the copy that the user had of it. */
export async function storeSupervisionPlan(
  plan: SentSupervisionPlan,
  sent: { towers: Iterable<SentSupervisionTower>; parameters: readonly SentParameter[]; values: Iterable<SentValue> },
) {
  const mine = { user_id: context.user.id }
  const ofPlan = { ...mine, plan_day_id: plan.id }
  // Plans of one project may share a parameter. Its values are stored once: those that came with another plan are
  // replaced.
  const replaced = [...(await parameters.all(ofPlan)), ...sent.parameters].map(parameter => parameter.id)
  await qavdb.transaction([
    supervisionPlans.remove({ ...mine, id: plan.id }),
    supervisionTowers.remove(ofPlan),
    parameterValues.remove({ ...mine, parameters_id: replaced }),
    parameters.remove(ofPlan),
    supervisionPlans.insertFrom([plan], planMembers, mine),
    supervisionTowers.insertFrom(sent.towers, towerMembers, ofPlan),
    parameters.insertFrom(sent.parameters, parameterMembers, mine),
    parameterValues.insertFrom(sent.values, valueMembers, mine),
  ])
}

/** Its parameters may belong to other plans too: they stay until all are cleared. */
export const removeSupervisionPlan = (id: string) =>
  qavdb.transaction([
    supervisionPlans.remove({ user_id: context.user.id, id }),
    supervisionTowers.remove({ user_id: context.user.id, plan_day_id: id }),
  ])
export const clearSupervisionPlans = () =>
  qavdb.transaction(
    [supervisionPlans, parameters, parameterValues, supervisionTowers].map(old =>
      old.remove({ user_id: context.user.id }),
    ),
  )
