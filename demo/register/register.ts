import type { What } from '@/modules/register/requests'
import { type Answers, type Handler, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { byDistance, now } from '../patrol/patrol'
import { recordFiles } from '../risk/dangers'
import { keepUpload } from '../session/uploads'
import type { Person, World } from '../world'
import { entryName, findDangerFXSBList, levelKeys } from './library'
import { asDetail, asRow, forget, instanceOf, keep, type Kept, photos, recordOf, records, statuses } from './store'

addMenus('问题登记', 850, ['缺陷登记', 'defectReport'], ['隐患登记', 'dangerReport'], ['我的缺陷', 'defectMyList'])
addMenus('登记审核', 855, ['登记缺陷审核', 'defectShList'], ['登记隐患审核', 'hazardShList'])
addMenus(
  '省级问题登记',
  890,
  ['省级缺陷登记', 'provinceDefectReport'],
  ['省级隐患登记', 'provinceDangerReport'],
  ['省级我的缺陷', 'provinceDefectMyList'],
  ['省级缺陷审核', 'provinceDefectShList'],
  ['省级隐患审核', 'provinceHazardShList'],
)

type Asked = Record<string, string>
/** The province's defect report encodes its text once more; the city's does not. */
function decoded(text = '') {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
/** Whoever leads others reviews. */
const reviews = (user?: Person) => !!user?.roles.some(role => Number(role.dataScope) < 8)

function found(world: World, what: What, { towerId, foundUser, findStatus, sheheType }: Asked, user?: Person) {
  if (sheheType && !reviews(user)) return []
  return records(world, what).filter(
    record =>
      (!towerId || record.towerId === towerId) &&
      (!foundUser || record.foundUser === foundUser) &&
      (!findStatus || (record.status === statuses.returned) === (findStatus === '1')) &&
      (sheheType !== '1' || record.status === statuses.inReview) &&
      (sheheType !== '2' || (record.status !== statuses.inReview && !!record.reviewUser)),
  )
}

const required = { defect: ['defectContent'], hazard: ['hazardJaneTopic', 'hazardDescription'] }
/** Stores what was sent, over what the record had. Here status "1" is the refusal. */
function save(world: World, what: What, sent: Asked, before?: Kept) {
  const tower = world.tower(sent.towerId)
  const lacking = ['id', 'foundUser', ...levelKeys[what], ...required[what]].find(member => !sent[member])
  if (!tower || lacking) return no(`缺少${lacking ?? '杆塔'}`, '1')
  const { 'task.id': _id, 'task.name': _name, 'task.procInstId': _instance, ...members } = sent
  keep(world, what, {
    createDate: now(),
    ...before,
    ...members,
    // it waits for the next review, of which nothing is written yet
    reviewComment: undefined,
    ...Object.fromEntries(levelKeys[what].map(key => [`${key}Name`, entryName(what, sent[key])])),
    id: sent.id,
    foundUser: sent.foundUser,
    towerId: tower.id,
    lineId: tower.lineId,
    lineName: tower.lineName,
    towerNo: tower.towerNo,
    status: sent.defectStatus === '3' ? statuses.eliminated : statuses.inReview,
  })
  return { status: '0', flag: '保存成功' }
}

function decide(world: World, what: What, { id, procInsId, reviewUser, actFlag, reviewComment }: Asked) {
  const record = recordOf(world, what, id)
  if (record?.status !== statuses.inReview) return no('审核失败：该记录不在待审核状态')
  if (procInsId !== instanceOf(record) || !actFlag) return no('审核失败：缺少流程信息')
  if (!reviews(world.person(reviewUser))) return no('审核失败：没有审核权限')
  const status = actFlag === '0' ? statuses.returned : statuses.accepted
  keep(world, what, { ...record, status, reviewUser, reviewComment })
  return yes(undefined, '1')
}

/** What both servers answer of a register, each under its own path. */
function family(what: What, path: string, cloud: boolean): Answers {
  const Name = what === 'defect' ? 'Defect' : 'Hazard'
  const count: Handler = (asked, world, { user }) => yes(found(world, what, asked, user).length, '1')
  return {
    [`GET ${path}/findDangerFXSBList`]: findDangerFXSBList(what),
    [`GET ${path}/getHistoryCount`]: count,
    [`GET ${path}/getMyCount`]: count,
    [`GET ${path}/get${Name}List`]: (asked, world, { user }) => ({
      t: page(found(world, what, asked, user), asked.pageNo, asked.pageSize).t.list.map(one => asRow(world, what, one)),
    }),
    [`GET ${path}/${what}RecordDetail`]: ({ id }, world) => {
      const record = recordOf(world, what, id)
      return record ? yes(asDetail(world, what, record, cloud), '1') : no('没有该记录', '0')
    },
    [`POST ${path}/upload`]: ({ opid, fileType }, world, call) => {
      if (!opid || !fileType) return 'error'
      photos(world).push({ id: world.newId(), opid, fileType, filePath: keepUpload(world, call, what) })
      return ''
    },
    [`POST ${path}/insert${Name}`]: (sent, world) => {
      if (recordOf(world, what, sent.id)) return no('该记录已存在', '1')
      return save(world, what, sent.defectContent ? { ...sent, defectContent: decoded(sent.defectContent) } : sent)
    },
    [`POST ${path}/shenhe${Name}`]: (asked, world) => decide(world, what, asked),
  }
}

const update =
  (what: What): Handler =>
  (sent, world) => {
    const before = recordOf(world, what, sent.id)
    if (!before) return no('没有该记录', '1')
    // a defect is sent on in its workflow, and can only be corrected while it is with its reporter
    if (what === 'defect' && before.status !== statuses.returned) return no('该任务已办理', '1')
    return save(world, what, sent, before)
  }
const remove =
  (what: What): Handler =>
  ({ id }, world) => {
    const record = recordOf(world, what, id)
    if (!record) return no('没有该记录', '0')
    if (record.status === statuses.accepted) return no('已审核通过的记录不能删除', '0')
    forget(world, what, id)
    return { status: '1', flag: '删除成功' }
  }
const removeFile =
  (files: (world: World) => { id: string }[]): Handler =>
  ({ id }, world) => {
    const at = files(world).findIndex(file => file.id === id)
    if (at < 0) return no('删除失败', '0')
    files(world).splice(at, 1)
    return yes(undefined, '1')
  }

const asTower = ({ id, lineId, lineName, towerNo }: World['towers'][number]) => ({ id, lineId, lineName, towerNo })
function towerPage({ pageNo, pageSize, towerNo, lineId }: Asked, world: World) {
  const towers = world.towers.filter(
    tower => tower.towerNo.includes(decoded(towerNo)) && (!lineId || tower.lineId === lineId),
  )
  return page(towers.map(asTower), pageNo, pageSize, '1')
}

export const answers: Answers = {
  ...family('defect', '/bemrDefectRecord', false),
  'POST /bemrDefectRecord/upDefect': update('defect'),
  'POST /bemrDefectRecord/delDefect': remove('defect'),
  'POST /bemrDefectRecord/deletePic': removeFile(photos),
  'POST /bemrDefectRecord/getTowerList': towerPage,
  'GET /bemrDefectRecord/getDefectListByTowerId': ({ towerId }, world) => {
    const rows = (what: What) => found(world, what, { towerId }).map(record => asRow(world, what, record))
    return world.tower(towerId) ? yes({ defect: rows('defect'), hazard: rows('hazard') }, '1') : no('没有该杆塔', '0')
  },

  ...family('hazard', '/bemrDangerRecord', false),
  'POST /bemrDangerRecord/upHazard': update('hazard'),
  'POST /bemrDangerRecord/delHazard': remove('hazard'),
  'POST /bemrDangerRecord/deletePic': removeFile(photos),
  'POST /danger/deleteYsVideo': removeFile(recordFiles),
}

export const cloudAnswers: Answers = {
  ...family('defect', '/defect/app', true),
  ...family('hazard', '/defect/app/bemrDangerRecord', true),
  'POST /defect/app/upDefect': update('defect'),
  'POST /defect/app/getTowerList': (asked, world) => {
    const { list, count } = towerPage(asked, world).t
    return { status: '1', t: list, count }
  },
  'GET /defect/app/chooseTowerByDistance': ({ longitudeBaidu, latitudeBaidu }, world) =>
    yes(
      byDistance(world, latitudeBaidu, longitudeBaidu)
        .slice(0, 15)
        .map(({ tower }) => asTower(tower)),
    ),
}
