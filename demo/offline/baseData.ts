/*
 * Builds the configuration package that a phone downloads for work without signal, and answers the
 * two routes that deliver it. The fixed part is held per world in baseData, and its lists refer to
 * one another by ids made from list positions. The dictionaries are flattened anew at each
 * request, and findAllList joins both for a known person.
 */
import type { BaseData } from '@/domain/baseData/baseTables'
import { type Answers, type Handler, no, yes } from '../answers'
import { levels } from '../ledger/crossings'
import { dict, extendWorld, part, type World } from '../world'

extendWorld(({ dictionaries }) => {
  dictionaries.work_type = dict('1:周期巡视', '3:夜间巡视', '4:特殊巡视')
  dictionaries.work_content = dict('1:本体巡视', '2:监察巡视', '3:通道巡视')
})

/**
 * The company is part of the id, so one code can be configured twice: olvu_xunshi_zy exists for
 * the default company and for "c-jn".
 */
const item = (code: string, value: string, companyId = 'qavwgzb') => ({
  id: `${companyId}-${code}`,
  code,
  value,
  companyId,
})
/** The photo units of the patrols are parts of this library, under the same numbers. */
const parts = ['塔全貌', '通道', '基础', '绝缘子串', '左侧地线挂点', '右侧地线挂点']
/**
 * The position gives the id, "tm-1" to "tm-5", which towerPartsList uses again. Five models with
 * six parts make 30 rows there.
 */
const models = [
  ['220kV-jl-dh-zx', '220kV交流单回直线塔'],
  ['220kV-jl-dh-nz', '220kV交流单回耐张塔'],
  ['sh_tt_parts', '同塔另一回'],
  ['220kV-jl-sh-zx', '220kV交流双回直线塔'],
  ['220kV-jl-sh-nz', '220kV交流双回耐张塔'],
]

/** By voltage: the least metres over a line, a road, a railway and a river. A river without ships has none entered. */
const clearances = { 110: ['3', '7', '7.5', '6'], 220: ['4', '8', '8.5', '7'], 500: ['6', '14', '14', '9.5'] }

/** What the companies have configured, and the lists that a phone keeps beside the dictionaries. */
export const baseData = part((world): Required<Omit<BaseData, 'dictList'>> => ({
  cList: [
    item('patrol_app_in', '1'),
    item('patrol_app_out', '0'),
    item('patrol_app_diatance', '200'),
    item('teshu_distance', '500'),
    item('jiancha_diatance', '800'),
    item('sign_langdao_distance_zx', '500'),
    item('qiantui_show_time', '0'),
    item('qiantui_langdao_show_time', '0'),
    item('xunshi_jixupaizhao', '1'),
    item('xunshi_show_pic', '1'),
    item('uavXunShiTowerDistance', '2000'),
    item('YUNJIAN_DANGER_FLAG', '0'),
    item('olvu_xunshi_bf', '2'),
    { ...item('olvu_xunshi_zy', '1,-1'), dictType: 'patrol_unit' },
    item('olvu_xunshi_zy', '1,3,4,-1', 'c-jn'),
  ],
  olvuXsTypes: ['塔材变形或锈蚀', '绝缘子破损', '通道内有异物'].map((name, index) => ({
    id: `pc-${index + 1}`,
    name,
    sort: index + 1,
    bxid: `b-${index + 1}`,
  })),
  checkList: [
    { id: 'dc-1', name: '通道环境', pId: '0', type: '1' },
    { id: 'dc-2', name: '线下施工', pId: 'dc-1', type: '2' },
  ],
  ownerList: world.towers.slice(0, 20).map(tower => {
    // The first person of the world is entered as the owner contact for the first 20 towers.
    const { id, empName, mobileNumber, office } = world.people[0]
    return { ownerId: id, towerId: tower.id, ownerName: empName, ownerMobile: mobileNumber, unitid: office.id }
  }),
  olvuDefectTypes: ['锈蚀', '破损', '缺失', '松动'].map((name, index) => ({ id: `dt-${index + 1}`, name })),
  olvuJckyConfigs: Object.entries(clearances).flatMap(([voltageGrade, metres]) =>
    Object.entries(levels).flatMap(([kywType, ofType]) =>
      ofType.map(({ value: kywLevel }) => {
        // kywType counts from 1 and picks the column of clearances: 220 with type "3" reads index
        // 2, which is "8.5".
        const protocol = kywLevel === '42' ? '' : metres[Number(kywType) - 1]
        // The type is not part of the id, so a level value has to be unique across the types.
        return { id: `jk-${voltageGrade}-${kywLevel}`, kywType, kywLevel, protocol, voltageGrade }
      }),
    ),
  ),
  ruleList: [
    { id: '100', partName: '杆塔', partSort: 0, partsCoding: '00', pId: '0', partLevel: '1' },
    ...parts.map((partName, index) => {
      // Ids run from "1" to "6", and inspectRuleId in towerPartsList points at them. The coding
      // "01" to "06" has two digits as long as there are fewer than ten parts.
      const order = index + 1
      return { id: String(order), partName, partSort: order, partsCoding: `0${order}`, pId: '100', partLevel: '2' }
    }),
  ],
  towerTypeList: models.map(([towerType, towerTypeName], index) => ({
    id: `tm-${index + 1}`,
    towerType,
    towerTypeName,
    partSort: index + 1,
    isShow: '1',
  })),
  towerPartsList: models.flatMap((_model, model) =>
    parts.map((_part, index) => ({
      id: `tm-${model + 1}-${index + 1}`,
      towerTypeId: `tm-${model + 1}`,
      inspectRuleId: String(index + 1),
      partsCoding: `0${index + 1}`,
      partSort: index + 1,
      isShow: '1',
    })),
  ),
}))
/**
 * The sort number starts again at 1 within each dictionary, and the type in the id keeps equal
 * values of different dictionaries apart.
 */
const dictList = (world: World) =>
  Object.entries(world.dictionaries).flatMap(([type, items]) =>
    items.map(({ value, label }, index) => {
      // Among the patrol units the one with value "1" is marked as required.
      const required = type === 'patrol_unit' && value === '1' ? '1' : '0'
      return { id: `${type}-${value}`, type, value, label, sort: index + 1, required, show: '1', companyId: 'qavwgzb' }
    }),
  )

const findAllList: Handler = ({ ownerId }, world, { om }) => {
  // This object is shared between requests, so the O&M variant below copies the one item it
  // changes instead of writing to it.
  const data = baseData(world)
  // the O&M edition has a report of its own without signal too
  const cList = data.cList.map(one => (om && one.code === 'YUNJIAN_DANGER_FLAG' ? { ...one, value: '1' } : one))
  // cList has to follow the spread, or the unchanged list in data would win.
  return world.person(ownerId) ? yes({ ...data, cList, dictList: dictList(world) }, '1') : no('用户不存在', '0')
}

export const answers: Answers = { 'GET /offline/findAllList': findAllList }
export const cloudAnswers: Answers = { 'GET /base/app/offLine/findAllList': findAllList }
