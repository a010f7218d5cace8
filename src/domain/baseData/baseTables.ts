import { context } from '@/core/context'
import { uavdb } from '@/core/database'
import { getNowFormatDate } from '@/core/dates'
import { type RecordFor, table } from '@/core/tables'
import { type Download, listOf } from '@/kit/download/download'

// The tables of the base data, each with the members of the server's records that fill it.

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
const dictMembers = {
  id: 'id',
  required: 'required',
  label: 'label',
  value: 'value',
  type: 'type',
  description: 'description',
  sort: 'sort',
  show: 'show',
  company_id: 'companyId',
} as const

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
const configMembers = {
  id: 'id',
  module_id: 'moduleId',
  code: 'code',
  name: 'name',
  value: 'value',
  sort: 'sort',
  show_type: 'showType',
  dict_type: 'dictType',
  company_id: 'companyId',
} as const

// No screen reads `owners` and `dangerChecks`. They are filled all the same, as the shell uses the same database.

/** Who looks after a tower; `type` is that person's unit. */
const owners = table('OLVU_TOWER_OWNER', {
  owner_id: 'text',
  tower_id: 'text',
  owner_name: 'text',
  owner_mobile: 'text',
  type: 'text',
})
const ownerMembers = {
  owner_id: 'ownerId',
  tower_id: 'towerId',
  owner_name: 'ownerName',
  owner_mobile: 'ownerMobile',
  type: 'unitid',
} as const

/** What to check for dangers, as a tree. */
const dangerChecks = table('WH_DANGER_CHECK', { id: 'id', name: 'text', parent_id: 'text', type: 'text' })
const checkMembers = { id: 'id', name: 'name', parent_id: 'pId', type: 'type' } as const

export const defectTypes = table('olvu_defect_type', { id: 'id', name: 'text' })
const defectMembers = { id: 'id', name: 'name' } as const

/** What a patrol looks for. */
export const contents = table('OLVU_XS_TYPE', {
  id: 'id',
  name: 'text',
  type: 'text',
  sort: 'integer',
  bxid: 'text',
  bxName: 'text',
})
const contentMembers = { id: 'id', name: 'name', type: 'type', sort: 'sort', bxid: 'bxid', bxName: 'bxName' } as const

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
  id: 'id',
  kywtype: 'kywType',
  kywlevel: 'kywLevel',
  protocol: 'protocol',
  voltage_grade: 'voltageGrade',
  remarks: 'remarks',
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
const partMembers = {
  ID: 'id',
  PART_NAME: 'partName',
  PART_SORT: 'partSort',
  PARTS_CODING: 'partsCoding',
  P_ID: 'pId',
  PART_LEVEL: 'partLevel',
} as const

const modelColumns = {
  ID: 'id',
  TOWER_TYPE_NAME: 'text',
  TOWER_TYPE: 'text',
  PART_SORT: 'integer',
  IS_SHOW: 'text',
} as const
/** A model for each type of tower. */
export const towerModels = table('uav_inspect_tower_type', modelColumns)
const modelMembers = {
  ID: 'id',
  TOWER_TYPE_NAME: 'towerTypeName',
  TOWER_TYPE: 'towerType',
  PART_SORT: 'partSort',
  IS_SHOW: 'isShow',
} as const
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
const modelPartMembers = {
  ID: 'id',
  TOWER_TYPE_ID: 'towerTypeId',
  INSPECT_RULE_ID: 'inspectRuleId',
  PARTS_CODING: 'partsCoding',
  PART_SORT: 'partSort',
  IS_SHOW: 'isShow',
} as const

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
  dictList?: RecordFor<typeof dictMembers>[]
  ownerList?: RecordFor<typeof ownerMembers>[]
  cList?: RecordFor<typeof configMembers>[]
  olvuDefectTypes?: RecordFor<typeof defectMembers>[]
  olvuXsTypes?: RecordFor<typeof contentMembers>[]
  olvuJckyConfigs?: RecordFor<typeof clearanceMembers>[]
  ruleList?: RecordFor<typeof partMembers>[]
  towerTypeList?: RecordFor<typeof modelMembers>[]
  towerPartsList?: RecordFor<typeof modelPartMembers>[]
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
    dictItems.insertFrom(records(sent.dictList), dictMembers),
    owners.insertFrom(records(sent.ownerList), ownerMembers),
    config.insertFrom(records(sent.cList), configMembers),
    defectTypes.insertFrom(records(sent.olvuDefectTypes), defectMembers),
    contents.insertFrom(records(sent.olvuXsTypes), contentMembers),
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
  parts.insertFrom(listOf(sent.ruleList), partMembers),
  models.insertFrom(listOf(sent.towerTypeList), modelMembers),
  partsOfModels.insertFrom(listOf(sent.towerPartsList), modelPartMembers),
]
const flightAppTables = [
  table('olvu_flight_part', partColumns, inFlightApp),
  table('uav_inspect_tower_type', modelColumns, inFlightApp),
  table('uav_inspect_tower_parts', modelPartColumns, inFlightApp),
] as const
/** The statements that replace the parts in the flight app's database. It has no other base data. */
export const replaceDroneParts = (sent: BaseData) => replaceParts(sent, ...flightAppTables)
