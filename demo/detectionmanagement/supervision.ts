/*
 * Plays the server for supervision plans: which plans a person has, which of their towers are
 * still open, and the records and photos that finish them. The plans are fixed, while records and
 * photos are lists kept for each world and changed in place. `recordAt` ties it together: progress
 * counts, tower lists and the check on a save all ask it which record stands for a tower. Photos
 * are uploaded under the id of a record yet to be saved, and `withPhotos` joins the two when a
 * record is read.
 */
import type { SentRecord, StoredRecord } from '@/modules/detectionmanagement/supervision/requests'
import { type Answers, no, page, yes } from '../answers'
import { daysAgo } from '../detection/store'
import { addMenus } from '../menus'
import { rules } from '../patrol/patrol'
import { keepUpload } from '../session/uploads'
import { part, teams, type World } from '../world'

addMenus('技术监督', 1080, ['技术监督', 'jsjdDayPlanList'], ['离线监督计划', 'jsjdDayPlanListOffline'])

const alone = ['l-qd-001', 'l-qd-002', 'l-qd-003']
/** The last two towers are circuits on one structure. */
const withShared = [...alone, 'l-qd-005', 'l-tq-247']
/** Two plans for today, and a finished one of last week. */
const plans = [
  { id: 'jd-1', projectName: '接地电阻检测', planType: '1', days: 0, towerIds: [...alone, 'l-qd-004', 'l-qd-007'] },
  { id: 'jd-2', projectName: '红外测温', planType: '2', days: 0, towerIds: withShared },
  { id: 'jd-0', projectName: '绝缘子检测', planType: '1', days: 7, towerIds: withShared },
]

/**
 * `ttshList` has to be stored with a record, because `recordAt` reads it to let one record stand
 * for a second tower.
 */
type Stored = StoredRecord & Pick<SentRecord, 'ttshList'>
/**
 * Four records for the five towers of "jd-0": the one of "l-qd-005" names "l-tq-247" in its
 * `ttshList`, so the plan counts 5 of 5 and starts out finished.
 */
const records = part(world =>
  withShared.slice(0, 4).map((towerId): Stored => ({
    id: `jr-${towerId}`,
    planDayId: 'jd-0',
    planType: '1',
    towerId,
    status: '2',
    towerName: world.tower(towerId)!.towerName,
    detectionTime: `${daysAgo(7)} 10:30:00`,
    detectionResult: '1',
    instructions: '逐片检测，未见异常',
    ttshList: circuitsBeside(world, 'jd-0', towerId),
    parametRecordList: [
      { parameterType: '5', parameterName: '实测值', parameterValue: '520' },
      { parameterType: '1', parameterName: '天气', parameterValue: '0', parameterValueStr: '晴' },
    ],
  })),
)
/** Photos come before their record does. */
const photos = part(() => [] as { id: string; patrolRecordId: string; filePath: string }[])
/**
 * Joins the photos into a copy, so the stored record never carries a `patrolFileList` that could
 * go stale. Without a record the result is undefined.
 */
const withPhotos = (world: World, record?: Stored) =>
  record && { ...record, patrolFileList: photos(world).filter(photo => photo.patrolRecordId === record.id) }

/** A submitted record counts for the other circuits of its structure too. */
const recordAt = (world: World, planDayId: string, towerId: string) =>
  records(world).find(
    record =>
      record.planDayId === planDayId &&
      (record.towerId === towerId ||
        (record.status === '2' && record.ttshList.some(other => other.towerId === towerId))),
  )
/**
 * Gives one neighbour at most. The list is empty for an unknown tower, for one without a
 * neighbour, and when the neighbour is not in the same plan.
 */
function circuitsBeside(world: World, planDayId: string, towerId: string) {
  const tower = world.tower(towerId)
  const other = tower && world.tower(tower.ttshIds)
  if (!other || !plans.find(plan => plan.id === planDayId)?.towerIds.includes(other.id)) return []
  // Compared as numbers, since as text "1000" would come before "220". Equal grades give "0".
  const mainFlag = Number(tower.voltageGrade) > Number(other.voltageGrade) ? '1' : '0'
  return [{ towerId: other.id, towerName: other.towerName, mainFlag }]
}

/**
 * `days` and `towerIds` are taken out of the plan here so that the spread below does not send
 * them. `yxsTowerNums` counts towers, not records: a submitted record that covers two circuits
 * adds 2, and one with a status other than "2" adds nothing.
 */
function planned(world: World, { days, towerIds, ...plan }: (typeof plans)[number]) {
  const line = world.lines[1]
  return {
    ...plan,
    name: `${line.name}${plan.projectName}`,
    planMonthId: 'jm-1',
    projectId: plan.id.replace('jd', 'jp'),
    workDateStr: daysAgo(days),
    deptId: teams.first.id,
    companyName: teams.first.name,
    detectionType: plan.planType,
    planTypeName: plan.planType === '1' ? '常规检测' : '复测',
    towerNumbers: towerIds.length,
    yxsTowerNums: towerIds.filter(towerId => recordAt(world, plan.id, towerId)?.status === '2').length,
    lineId: line.id,
    lineName: line.name,
  }
}
/**
 * An unknown user has no `deptId`, which equals that of no plan, so the list is empty.
 */
export const plansOf = (world: World, userId: string) =>
  plans.map(plan => planned(world, plan)).filter(plan => plan.deptId === world.person(userId)?.deptId)
/**
 * Undefined for an unknown id; callers use that as their check that the plan exists.
 */
export function planOf(world: World, id: string) {
  const plan = plans.find(one => one.id === id)
  return plan && { ...planned(world, plan), towers: plan.towerIds.map(towerId => world.tower(towerId)!) }
}
/**
 * Worked out from the records each time, so the save for the last open tower moves a plan to the
 * finished list by itself.
 */
export const isDone = (plan: ReturnType<typeof planned>) => plan.yxsTowerNums === plan.towerNumbers

/**
 * The choices point to their parameter by the fixed ending "-2", which matches the id made below
 * only while the weather stays second in this array.
 */
export const parametersOf = (planDayId: string) =>
  [
    { parameterName: '实测值', parameterType: '5', parameterUnit: { 'jd-1': 'Ω', 'jd-2': '℃' }[planDayId] },
    {
      parameterName: '天气',
      parameterType: '1',
      paramlValueList: ['晴', '阴雨'].map((name, at) => ({
        id: `${planDayId}-2-${at}`,
        parametersId: `${planDayId}-2`,
        name,
        pvalue: String(at),
        orderNum: at + 1,
      })),
    },
  ].map((parameter, at) => {
    const orderNum = at + 1
    return {
      id: `${planDayId}-${orderNum}`,
      planDayId,
      parameterNo: String(orderNum),
      isRequired: '1',
      orderNum,
      ...parameter,
    }
  })

export const answers: Answers = {
  'GET /jsjdPlanDay/jsjdDayPlanList'({ pageNo, userId, status }, world) {
    // Only "2" asks for finished plans; any other status, or none, gets the unfinished ones.
    const found = plansOf(world, userId).filter(plan => isDone(plan) === (status === '2'))
    return yes(page(found, pageNo, 10).t.list, '1')
  },
  'POST /jsjdPlanDay/getJsjdTowerPatrolList'(asked, world) {
    const plan = planOf(world, asked.planDayId)
    if (!plan) return no('计划不存在', '0')
    const { id: planDayId, projectId, planType, planMonthId: firstMonthId } = plan
    const metres = (towerId: string) => world.metresTo(towerId, asked.latitudeBaidu, asked.longitudeBaidu)
    const found = plan.towers
      .map(({ id, towerName, lineId }) => {
        // A tower without a record gets "0" and no record id. One covered by its neighbour's
        // submitted record gets that record's id and status.
        const { id: patrolRecordId, status = '0' } = recordAt(world, planDayId, id) ?? {}
        return {
          id,
          towerId: id,
          towerName,
          lineId,
          planDayId,
          projectId,
          planType,
          firstMonthId,
          status,
          patrolRecordId,
        }
      })
      .filter(entry => (entry.status === '2') === (asked.status === '2'))
      .sort((a, b) => metres(a.id) - metres(b.id))
    // In this request `pageNum` is the size of a page and `currentPage` its number.
    return found.length ? yes(page(found, asked.currentPage, asked.pageNum).t.list, '1') : { status: '0' }
  },
  'GET /jsjdPlanDay/checkJsjdDistanceFromTower'({ objId, latitude, lontitude }, world) {
    // Rounded before the test, so the number in the message is the one that was compared.
    const metres = Math.round(world.metresTo(objId, latitude, lontitude))
    return metres <= rules.metres ? yes() : no(`您距离杆塔${metres}米，请到${rules.metres}米以内再检测`, '1')
  },
  'POST /jsjdPlanDay/getTtshTower': ({ planDayId, towerId }, world) => circuitsBeside(world, planDayId, towerId),

  'POST /jsjdPlanDay/upload'({ patrolRecordId, userId }, world, call) {
    if (!patrolRecordId || !userId || !call.files.length) return no('上传失败')
    // The path goes out with a backslash after "jsjd". `deletePic` compares whole paths, so a
    // client must send it back in just this form.
    const filePath = keepUpload(world, call, 'jsjd').replace('/jsjd/', '/jsjd\\')
    photos(world).push({ id: world.newId(), patrolRecordId, filePath })
    return {}
  },
  'GET /jsjdPlanDay/deletePic'({ id, filePath }, world) {
    // Id and path must both fit; otherwise nothing is removed.
    const at = photos(world).findIndex(photo => photo.id === id && photo.filePath === filePath)
    if (at < 0) return { status: '1' }
    photos(world).splice(at, 1)
    return yes()
  },
  'POST /jsjdPlanDay/savePatrolRecord'(_, world, { json }) {
    const { parametersList, jixuFlag, ...sent }: SentRecord = json?.JsjdPatrolRecord ?? {}
    // Empty lists pass, as they are truthy, but an empty id, user or status does not.
    const complete = sent.id && sent.detectionUser && sent.status && parametersList && sent.ttshList
    if (!complete || !planOf(world, sent.planDayId) || !world.tower(sent.towerId)) return no('参数不完整')
    // a tower has one record in a plan: `jixuFlag` "1" goes on with it, any other save makes it
    const old = recordAt(world, sent.planDayId, sent.towerId)
    // Going on needs the record found to have the id that was sent. A new save needs a tower with
    // no record at all, not even a submitted one of its neighbour.
    const fits = jixuFlag === '1' ? old?.id === sent.id : !old
    if (!fits) return no('保存失败')
    const parametRecordList = parametersList.map(({ parameterType, parameterName, ...given }) => ({
      parameterType,
      parameterName,
      parameterValue: given.parametersValue,
      parameterValueStr: given.parametersValueStr,
    }))
    // The old record goes only after every check has passed, so a refused save loses nothing. The
    // new one replaces it whole: fields that were not sent again are gone.
    if (old) records(world).splice(records(world).indexOf(old), 1)
    records(world).push({ ...sent, parametRecordList })
    return yes()
  },
  'POST /jsjdPlanDay/jsjdDayPatrolDetails'({ id }, world) {
    // Finds a record of any status, while the request below gives out submitted ones only.
    const record = records(world).find(one => one.id === id)
    return record ? yes(withPhotos(world, record), '1') : { status: '0' }
  },
  'GET /jsjdPlanDay/findJsjdDayEndPatrolDetail': ({ id }, world) => ({
    t: withPhotos(
      world,
      records(world).find(record => record.id === id && record.status === '2'),
    ),
  }),
}
