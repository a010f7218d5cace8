import { context } from '@/core/context'
import { uavdb } from '@/core/database'
import { getNowFormatDate } from '@/core/dates'
import { type RecordFor, table } from '@/core/tables'
import { type Download, listOf } from '@/kit/download/download'

// The tables of the base data.

export const dictItems = table(
  'sys_dict',
  {
    id: 'id',
    required: 'text',
    label: 'text',
    value: 'text',
    type: 'text',
    description: 'text',
    sort: 'integer',
    show: 'text',
    company_id: 'text',
  },
  { indexes: [['type']] },
)

/** How each company has configured its work. */
export const config = table(
  'cfg_module_item',
  {
    id: 'id',
    module_id: 'text',
    code: 'text',
    name: 'text',
    value: 'text',
    sort: 'integer',
    show_type: 'text',
    dict_type: 'text',
    company_id: 'text',
  },
  { indexes: [['code']] },
)

// No screen reads `owners` and `dangerChecks`. They are filled all the same, as the shell uses the same database.

/** Who looks after a tower; `type` is that person's unit. */
const owners = table('OLVU_TOWER_OWNER', {
  owner_id: 'text',
  tower_id: 'text',
  owner_name: 'text',
  owner_mobile: 'text',
  type: 'text',
})
const ownerMembers = { ...owners.members, type: 'unitid' } as const

/** What to check for dangers, as a tree. */
const dangerChecks = table('WH_DANGER_CHECK', { id: 'id', name: 'text', parent_id: 'text', type: 'text' })
const checkMembers = { ...dangerChecks.members, parent_id: 'pId' } as const

export const defectTypes = table('olvu_defect_type', { id: 'id', name: 'text' })

/** What a patrol looks for. */
export const contents = table('OLVU_XS_TYPE', {
  id: 'id',
  name: 'text',
  type: 'text',
  sort: 'integer',
  bxid: 'text',
  bxName: 'text',
})

/** The least clearance (`protocol`) over a thing that a line crosses. A rule counts for the user who downloaded it. */
export const clearanceRules = table('olvu_jcky_protocol_config', {
  id: 'id',
  kywtype: 'text',
  kywlevel: 'text',
  protocol: 'text',
  voltage_grade: 'text',
  remarks: 'text',
  user_id: 'text',
  dept_id: 'text',
  create_date: 'text',
})
const clearanceMembers = {
  ...clearanceRules.membersWithout('user_id', 'dept_id', 'create_date'),
  kywtype: 'kywType',
  kywlevel: 'kywLevel',
} as const

// The parts that a drone photographs are stored twice: in the client's own database, which the client reads, and in
// that of the flight app. On a phone only the flight app makes its tables: before its first flight there are none.
/** `native`: the client makes these tables only in a browser, where there is no flight app. */
const inFlightApp = { db: uavdb, native: true }

const partColumns = {
  ID: 'id',
  PART_NAME: 'text',
  PART_SORT: 'integer',
  PARTS_CODING: 'text',
  P_ID: 'text',
  PART_LEVEL: 'text',
} as const
/** The parts that a tower can have, as a tree. */
export const flightParts = table('olvu_flight_part', partColumns)

const modelColumns = {
  ID: 'id',
  TOWER_TYPE_NAME: 'text',
  TOWER_TYPE: 'text',
  PART_SORT: 'integer',
  IS_SHOW: 'text',
} as const
/** A model for each type of tower. */
export const towerModels = table('uav_inspect_tower_type', modelColumns)
const modelPartColumns = {
  ID: 'id',
  TOWER_TYPE_ID: 'text',
  INSPECT_RULE_ID: 'text',
  PARTS_CODING: 'text',
  PART_SORT: 'integer',
  IS_SHOW: 'text',
} as const
/** Which of the `flightParts` each model has. */
export const modelParts = table('uav_inspect_tower_parts', modelPartColumns, { indexes: [['TOWER_TYPE_ID']] })

/** The lists of which the server's answer consists. */
export const baseLists = [
  'checkList',
  'dictList',
  'ownerList',
  'cList',
  'olvuDefectTypes',
  'olvuXsTypes',
  'olvuJckyConfigs',
  'ruleList',
  'towerTypeList',
  'towerPartsList',
] as const
export interface BaseData {
  checkList?: RecordFor<typeof checkMembers>[]
  dictList?: RecordFor<typeof dictItems.members>[]
  ownerList?: RecordFor<typeof ownerMembers>[]
  cList?: RecordFor<typeof config.members>[]
  olvuDefectTypes?: RecordFor<typeof defectTypes.members>[]
  olvuXsTypes?: RecordFor<typeof contents.members>[]
  olvuJckyConfigs?: RecordFor<typeof clearanceMembers>[]
  ruleList?: RecordFor<typeof flightParts.members>[]
  towerTypeList?: RecordFor<typeof towerModels.members>[]
  towerPartsList?: RecordFor<typeof modelParts.members>[]
}

/** The statements that replace the base data in the client's own database. */
export function replaceGeneral(sent: BaseData, { records }: Download) {
  const stamp = { user_id: context.user.id, dept_id: context.user.deptId, create_date: getNowFormatDate() }
  // `records` counts the rows for the progress. The parts, which are stored twice, are not counted
  return [
    ...[dictItems, config, owners, dangerChecks, clearanceRules, defectTypes, contents].map(target =>
      target.remove({}),
    ),
    dangerChecks.insertFrom(records(sent.checkList), checkMembers),
    dictItems.insertFrom(records(sent.dictList), dictItems.members),
    owners.insertFrom(records(sent.ownerList), ownerMembers),
    config.insertFrom(records(sent.cList), config.members),
    defectTypes.insertFrom(records(sent.olvuDefectTypes), defectTypes.members),
    contents.insertFrom(records(sent.olvuXsTypes), contents.members),
    clearanceRules.insertFrom(records(sent.olvuJckyConfigs), clearanceMembers, stamp),
    ...replaceParts(sent, flightParts, towerModels, modelParts),
  ]
}
const replaceParts = (
  sent: BaseData,
  parts: typeof flightParts,
  models: typeof towerModels,
  partsOfModels: typeof modelParts,
) => [
  ...[parts, partsOfModels, models].map(target => target.remove({})),
  parts.insertFrom(listOf(sent.ruleList), parts.members),
  models.insertFrom(listOf(sent.towerTypeList), models.members),
  partsOfModels.insertFrom(listOf(sent.towerPartsList), partsOfModels.members),
]
const flightAppTables = [
  table('olvu_flight_part', partColumns, inFlightApp),
  table('uav_inspect_tower_type', modelColumns, inFlightApp),
  table('uav_inspect_tower_parts', modelPartColumns, inFlightApp),
] as const
/** The statements that replace the parts in the flight app's database. It has no other base data. */
export const replaceDroneParts = (sent: BaseData) => replaceParts(sent, ...flightAppTables)
