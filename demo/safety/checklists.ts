/*
 * Keeps the records of safety supervision and answers the requests that create, fill, list and
 * delete them. A checklist is built for the type of work; header stores a new record with it, and
 * node then takes the answers one node after another, as lastNode allows. The records live in
 * supervisions, which the photo records share, and found hands out the stored object itself, so a
 * change to it is kept. The company and job addresses use the same handlers with different
 * required members and list rules.
 */
import type { Item, Node, SafetyRecord } from '@/modules/safety/checklist/requests'
import { type Answers, no, yes } from '../answers'
import { addMenus } from '../menus'
import { now } from '../patrol/patrol'
import { pictureTypes } from '../session/uploads'
import { dict, extendWorld, part, type World } from '../world'

addMenus('作业安全', 1400, ['安全监督', 'aqgkRecordList'], ['安全管控', 'aqgkIndex'])

extendWorld(({ dictionaries, people }) => {
  Object.assign(dictionaries, {
    AQGK_JOB_TYPE: dict('1:巡视作业', '2:检修作业', '3:停电检修', '9:其他作业'),
    AQGK_RESULT: dict('1:符合', '2:不符合', '3:不涉及'),
  })
  // Each login must exist among the people of the world, or setting it up fails at the push.
  for (const [login, enname] of [
    ['sunhao', 'gcgl'],
    ['wangfang', 'xcgl'],
    ['wujun', 'xcgl'],
    ['zhouqiang', 'xcsb'],
    ['malin', 'xcsb'],
    ['hejing', 'xcsb'],
  ])
    people.find(person => person.loginName === login)!.roles.push({ enname, dataScope: '8' })
})

/**
 * Ids count from 1 within the node. The first point has no dictCode, the others choose from
 * AQGK_RESULT: for 1-zb, the point 1-zb-1 has none and 1-zb-2 has it.
 */
const points = (node: string, ...names: string[]) =>
  names.map((name, at): Item => ({ id: `${node}-${at + 1}`, name, dictCode: at ? 'AQGK_RESULT' : undefined }))
/**
 * Builds new objects on every call, which is necessary because answers are written into the
 * points; shared ones would show the answers of one record in another. The ids carry the type, so
 * type 2 has 2-zb, 2-zy and 2-zj, in the order of the work.
 */
const steps = (type: string): Node[] => [
  {
    id: `${type}-zb`,
    name: '作业准备',
    kpis: points(
      `${type}-zb`,
      '工作票（派工单）已办理并随身携带',
      '人员着装、精神状态良好',
      '安全工器具在试验有效期内',
    ),
  },
  {
    id: `${type}-zy`,
    name: '现场作业',
    kpis: points(`${type}-zy`, '作业区域围栏、警示牌齐全', '登高全程使用双保险安全带'),
  },
  { id: `${type}-zj`, name: '作业终结', kpis: points(`${type}-zj`, '现场清理干净，人员全部撤离') },
]
/** One type has not been set up: whoever chooses it is told so. */
const checklist = (type: string) => (/^[1-8]$/.test(type) ? steps(type) : undefined)

/** A record of any generation: the first has photos in a fixed order and no nodes. */
export interface Supervision extends SafetyRecord {
  /**
   * Decides which list shows the record and is taken out of the rows sent. A record of photos has
   * no relas, so node refuses it.
   */
  generation: 'company' | 'job' | 'photos'
  companyId?: string
  /**
   * Ties the record to a scene. With it, the record appears in the list of that scene and no
   * longer in the personal list of its user.
   */
  scanId?: string
  dutyId?: string
  photos?: { type: string; filePath: string }[]
}
/**
 * Answers the points of the first upTo nodes in place; slice copies the array but not the nodes.
 * The first point of a node also gets a picture, and for the others Object.assign ignores the
 * false that stands in its place.
 */
function filled(nodes: Node[], upTo: number) {
  for (const { kpis = [] } of nodes.slice(0, upTo))
    for (const [at, item] of kpis.entries())
      Object.assign(item, { value: '1', valueName: at ? '符合' : '合格' }, !at && { files: 'img/photo.jpg' })
  return nodes
}
/**
 * Here upTo is the number of finished nodes. Of three nodes, 1 leaves the record open with
 * lastNode at the second, while 3 leaves no next node, so the status is 2 and lastNode stays at
 * the last one. The given members are spread last and win over the defaults.
 */
const seed = (given: Partial<Supervision> & Pick<Supervision, 'id' | 'generation'>, upTo: number): Supervision => {
  const relas = filled(steps(given.type ?? '1'), upTo)
  const next = relas[upTo]
  return {
    status: next ? '1' : '2',
    lastNode: next?.id ?? relas.at(-1)!.id,
    type: '1',
    companyId: 'c-jn',
    userId: 'u-wangfang',
    userName: '王芳',
    createDate: now(),
    relas,
    ...given,
  }
}
const tower = { objId: 'l-qd-004', towerName: '220kV泉东线004号杆塔' }
export const supervisions = part((): Supervision[] => [
  seed({ id: 'sr-1', generation: 'company', type: '2', remark: '泉东线更换绝缘子', ...tower }, 3),
  seed({ id: 'sr-2', generation: 'company', type: '3', remark: '泉东线停电消缺', ...tower }, 1),
  seed({ id: 'sr-3', generation: 'job', remark: '泉东线特殊巡视', ...tower }, 3),
  seed({ id: 'sr-4', generation: 'job', type: '2', remark: '泉东线防振锤复位', ...tower }, 1),
  seed({ id: 'sr-5', generation: 'job', type: '3', remark: '基础浇筑旁站监督', scanId: 'sc-1', dutyId: 'pj-1' }, 1),
  {
    id: 'sr-6',
    generation: 'photos',
    status: '1',
    type: '1',
    remark: '泉东线夜间巡视',
    companyId: 'c-jn',
    userId: 'u-wangfang',
    userName: '王芳',
    createDate: now(),
    photos: [
      {
        type: '1',
        filePath: 'img/photo.jpg',
      },
    ],
  },
])

type Params = Record<string, string>
/**
 * Tells whether any of the names, separated by spaces, is absent or empty in the request. The text
 * 0 counts as given.
 */
export const lacks = (params: Params, names: string) => names.split(' ').some(name => !params[name])
export const found = (world: World, id: string) => supervisions(world).find(supervision => supervision.id === id)
const rowOf = ({ relas: _, photos: _photos, generation: _generation, ...row }: Supervision) => row

const list =
  (mine: (one: Supervision, params: Params) => boolean): Answers[string] =>
  (params, world) => {
    const text = decodeURI(params.remark ?? '')
    // Every record needs a remark, because the search would fail on one without it; the requests
    // that create records insist on it.
    const all = supervisions(world).filter(
      supervision => mine(supervision, params) && supervision.remark!.includes(text),
    )
    // In these requests pageNum is the size of a page and currentPage its number, counted from 1.
    // With 10 and 2 the slice runs from 10 up to 20.
    const size = Number(params.pageNum)
    return yes(all.slice((Number(params.currentPage) - 1) * size, Number(params.currentPage) * size).map(rowOf), '1')
  }
const header =
  (generation: 'company' | 'job', needed: string): Answers[string] =>
  (params, world, { user }) => {
    const relas = checklist(params.type)
    // A new record has to start at the first node of its checklist. For a type without one, such
    // as 9, relas is undefined and cannot equal the lastNode that lacks has just found to be
    // there, so this test refuses it too.
    if (lacks(params, `lastNode remark type userId status ${needed}`) || relas?.[0].id !== params.lastNode)
      return no('保存失败', '0')
    const id = world.newId()
    const { lastNode, type, objId, userId, dutyId, scanId } = params
    // New records go to the front, so lists show the newest first. The status starts at 1 whatever
    // was sent, and the company is that of the user who is logged in, not the one in the request.
    supervisions(world).unshift({
      id,
      generation,
      status: '1',
      lastNode,
      type,
      objId,
      userId,
      dutyId,
      scanId,
      relas,
      remark: decodeURI(params.remark),
      towerName: world.tower(objId)?.towerName,
      userName: world.person(userId)?.empName,
      companyId: user?.companyId,
      createDate: now(),
    })
    return yes(id, '1')
  }
/** Stores the answers of a node; it takes only those of the node that the record waits for. */
const node: Answers[string] = ({ id, nodeId, lastNode, status, kpis }, world) => {
  const record = found(world, id)
  // Stays at -1 when there is no record, when it has no nodes or when the node is not one of them.
  const at = record?.relas?.findIndex(rela => rela.id === nodeId) ?? -1
  if (!record || at < 0 || record.status !== '1' || record.lastNode !== nodeId) return no('保存失败', '0')
  const given: Item[] = JSON.parse(decodeURI(kpis))
  // Answers are matched by the id of the point, not by position. A point without an answer keeps
  // what it has, since Object.assign skips undefined, and an answer to an unknown point is
  // dropped.
  for (const item of record.relas![at].kpis ?? [])
    Object.assign(
      item,
      given.find(one => one.id === item.id),
    )
  // The request names the node to wait for next. After 2-zb that is 2-zy, and from then on 2-zb is
  // refused; status 2 closes the record to further answers.
  Object.assign(record, { lastNode, status })
  return yes(undefined, '1')
}
const whole: Answers[string] = ({ id }, world) => {
  const record = found(world, id)
  // rowOf takes the nodes out for the lists, so they are put back here, where the answers are
  // shown.
  return { t: record && { ...rowOf(record), relas: record.relas } }
}
const removing: Answers[string] = ({ id }, world) => {
  const all = supervisions(world)
  const at = all.findIndex(one => one.id === id)
  // This must come before the splice, which would take -1 as the last record and delete that.
  if (at < 0) return no('记录不存在', '0')
  all.splice(at, 1)
  return yes(undefined, '1')
}

// Answers an upload with its path and touches no record; the aqgk pictures, by contrast, are
// stored at once.
pictureTypes.aqgkkpi = path => path

/**
 * With a scanId the last list shows what belongs to that scene in the company, whoever made it.
 * Without one it shows the user's own records of one type, those with photos included, but none
 * that belong to a scene.
 */
export const answers: Answers = {
  'GET /security/getRealKpisByType': ({ type }) => ({ t: { relas: checklist(type) } }),
  'POST /security/saveRecord1': header('company', 'objId groupid deptId companyId jdGps wdGps'),
  'POST /security/saveRecord2': node,
  'GET /security/getKpiByRecordId': whole,
  'POST /security/getDetailsById': whole,
  'POST /security/findListForOlvuJobRecodeNew': list(
    (one, { companyId }) => one.generation === 'company' && one.companyId === companyId,
  ),
  'POST /security/deleteOlvuJobRecordNew': removing,

  'POST /olvuJobRec/getBaseData': ({ type }) => ({ t: { relas: checklist(type) } }),
  'POST /olvuJobRec/saveRecord1': header('job', 'objId groupid jdGps wdGps'),
  'POST /olvuJobRec/saveRecord3': header('job', 'groupid dutyId scanId'),
  'POST /olvuJobRec/saveRecord2': node,
  'GET /olvuJobRec/getBaseData1': whole,
  'POST /olvuJobRec/getDetailsById': whole,
  'POST /security/findListForOlvuJobRecode': list((one, { userId, type, companyId, scanId }) =>
    scanId
      ? one.scanId === scanId && one.companyId === companyId
      : one.generation !== 'company' && !one.scanId && one.userId === userId && one.type === type,
  ),
  'POST /security/deleteOlvuJobRecord': removing,
}
