/*
 * Answers the requests by which inspections are recorded and corrected and their tasks are handed
 * out. What can be inspected comes from kpis.ts; the filled-in records are kept here, and the
 * tasks in the store that tasks.ts shares with the detections. A record can be made on its own or
 * to finish a task, which then points to it by `recordId` and repeats its result and signature.
 * Signatures and recordings are uploaded separately and are matched to records by file name.
 */
import type { KpiRecord } from '@/modules/detectionmanagement/kpi/requests'
import { type Answers, no, yes } from '../answers'
import { addMenus } from '../menus'
import { now } from '../patrol/patrol'
import { keepUpload, pictureTypes } from '../session/uploads'
import { part, type World } from '../world'
import { kpiById, kpis, leaves } from './kpis'
import { recordsOf, seedTasks, taskRecords } from './tasks'

addMenus('我的任务', 640, ['巡检任务', 'myDetection'])
addMenus('检测管理', 1060, ['巡检任务下达', 'dispatchDetectionTask'], ['巡检项目', 'xunjianKPI'])

type Params = Record<string, string>
interface Inspection extends KpiRecord {
  kpiId: string
  signDateStr: string
  /** By the items' ids. */
  values: Params
}
const signPic = 'img/photo.jpg'
/**
 * The keys of `values` are item ids from kpis.ts, so 'i-B11' belongs to the item with the code
 * B11. An item that was not filled in simply has no key.
 */
const inspections = part((): Inspection[] => [
  {
    id: 'kr-1',
    kpiId: 'k-cw',
    objNames: '220kV泉东线001号杆塔',
    signDateStr: now(),
    signPic,
    kpiStatis: '1',
    remarks: '各接点温度正常',
    values: { 'i-A01': '晴', 'i-A02': '3', 'i-B11': '7.5', 'i-B12': '8.1', 'i-B13': '7.2', 'i-B2': '5.1' },
  },
  {
    id: 'kr-2',
    kpiId: 'k-bs',
    objNames: '220kV泉东线003号杆塔——220kV泉东线004号杆塔',
    signDateStr: now(),
    signPic,
    kpiStatis: '0',
    remarks: '警示牌褪色，已补装',
    values: { 'i-C1': '1', 'i-C2': '3', 'i-D01': '2' },
  },
])

// The first record made for u-liwei is tied to kr-1 and repeats its status and signature; the
// others stay as `recordsOf` makes them.
seedTasks(world => {
  const task = { kpiId: 'k-cw', kpiCode: 'JDCW', taskName: '迎峰度冬接点测温', deptId: 'o-1' }
  const given = { ...task, dispatcheDateStr: now().slice(0, 10) }
  const [first, ...others] = recordsOf(
    world,
    { ...given, executiverId: 'u-liwei', towerIds: 'l-qd-001,l-qd-002,l-qd-003' },
    'kt-1',
  )
  return [
    { ...first, finished: true, status: '1', recordId: 'kr-1', signPic },
    ...others,
    ...recordsOf(world, { ...given, executiverId: 'u-wangfang', towerIds: 'l-qd-004' }, 'kt-2'),
  ]
})

/**
 * Gives the first name whose value is missing or empty, or undefined when all are there. The
 * string '0' is truthy and passes, which matters for `kpiStatis`, where '0' means that the
 * inspection failed.
 */
const lacks = (params: Params, names: string) => names.split(' ').find(name => !params[name])
/** `decoded` names the texts that this request decodes once more. */
function addRecord(world: World, params: Params, decoded: string[]) {
  // The present time stands in when `signDateStr` is absent, as it may be in a request that
  // finishes a task; the plain record request demands it.
  const { kpiId, signPic, signAudio, kpiStatis, signDateStr = now() } = params
  const text = (name: string) => (decoded.includes(name) ? decodeURIComponent(params[name] ?? '') : params[name])
  const texts = { objNames: text('objNames'), remarks: text('remarks'), location: text('location') }
  // Malformed JSON or a bad escape throws here, before the record is stored. The result has to be
  // an object keyed by item id, because findXjKpiStatList looks the ids up in it.
  const values = JSON.parse(decodeURIComponent(params.jsonDataStr))
  const record = { id: world.newId(), kpiId, signPic, signAudio, kpiStatis, signDateStr, ...texts, values }
  // New records go to the front; the list request relies on this, as it pages without sorting.
  inspections(world).unshift(record)
  return record
}
/**
 * Common to both requests that add a record; each appends its own names to this string.
 */
const needed = 'kpiId signPic kpiUser officeId kpiStatis objIds jsonDataStr'

/** A record names its files before they come; here the path of one that has come takes the place of its name. */
function attach(world: World, member: 'signPic' | 'signAudio', name: string, path: string) {
  // Tasks are searched too, since a finished task holds its own copy of `signPic`. The new array
  // holds the same objects, so an assignment reaches the stores.
  const named: Pick<KpiRecord, typeof member>[] = [...inspections(world), ...taskRecords(world)]
  // The first character is cut off, so "/upload/a.png" would become "upload/a.png", a relative
  // path like the 'img/photo.jpg' above.
  for (const one of named) if (one[member] === name) one[member] = path.slice(1)
}
pictureTypes.xjpz = (path, _params, world, { files }) => {
  attach(world, 'signPic', files[0].name, path)
  return world.newId()
}

const records: Answers = {
  'POST /xunjian/findXjKpiList': () =>
    yes(
      kpis.map(({ items: _, ...kpi }) => kpi),
      '1',
    ),
  'POST /xunjian/findOlvuXjKpiItemList'({ kpiCode }) {
    const kpi = kpis.find(one => one.code === kpiCode)
    if (!kpi) return no('没有该巡检项目', '0')
    return yes({ olvuXjKpi: { id: kpi.id, name: kpi.name, kpiType: kpi.kpiType }, olvuXjKpiItems: kpi.items }, '1')
  },
  'POST /xunjian/findListByDictType': ({ type }, { dictionaries }) =>
    dictionaries[type] ? yes(dictionaries[type], '1') : { status: '0' },
  'POST /xunjian/addOlvuXjKpiRecord'(params, world) {
    if (lacks(params, `${needed} signDateStr gpsJd gpsWd`)) return no('保存失败', '0')
    addRecord(world, params, ['objNames'])
    return { status: '1' }
  },
  'POST /xunjian/audioRecorderUpload'(_params, world, call) {
    // The upload is stored first, as its path is an argument of `attach`.
    attach(world, 'signAudio', call.files[0].name, keepUpload(world, call, 'voice'))
    return { status: '0' }
  },
  'POST /xunjian/findXjKpiRecordList'({ code, signDateStr, currentPage }, world) {
    // An unknown code matches no record and is answered with an empty list and the status '0'.
    const kpi = kpis.find(one => one.code === code)
    // The added hyphen makes `signDateStr` a whole year or a whole month, never a part of a
    // number.
    const all = inspections(world).filter(
      inspection => inspection.kpiId === kpi?.id && inspection.signDateStr.startsWith(`${signDateStr}-`),
    )
    // Pages hold 15 records and count from 1: page 2 takes the indexes 15 to 29. `count` below is
    // the number before paging.
    const yList = all
      .slice((Number(currentPage) - 1) * 15, Number(currentPage) * 15)
      .map(({ values: _, ...one }) => one)
    return yes({ yList, name: kpi?.name, code, count: all.length }, kpi ? '1' : '0')
  },
  'POST /xunjian/findXjKpiStatList'({ recordId }, world) {
    const record = inspections(world).find(inspection => inspection.id === recordId)
    if (!record) return { status: '0' }
    // The order is that of the item tree, not that of the sent values. Testing with `in` keeps an
    // item whose value is empty and leaves out one that was never sent.
    const given = leaves(kpiById(record.kpiId)?.items).filter(({ id }) => id in record.values)
    return yes(
      given.map(({ id, itemCode }) => ({ itemId: id, itemCode, itemValue: record.values[id] })),
      '1',
    )
  },
}

const tasks: Answers = {
  'GET /olvuXjKpiTask/getKpis': () =>
    yes(
      kpis.map(({ id, name }) => ({ id, name })),
      '1',
    ),
  'GET /olvuXjKpiTask/getLineListBydeptId': ({ companyId }, { lines }) =>
    yes(
      lines.filter(line => line.companyId === companyId).map(({ id, name }) => ({ lineId: id, lineName: name })),
      '1',
    ),
  'GET /olvuXjKpiTask/getTowerListByLineId'({ lineId }, { lines }) {
    const towers = lines.find(line => line.id === lineId)?.towers ?? []
    return yes(
      towers.map(({ id, towerNo, lineName, voltageGrade }) => ({ id, towerNo, lineName, voltageGrade })),
      '1',
    )
  },
  'POST /olvuXjKpiTask/saveTask'(params, world) {
    const { kpiId, deptId, executiverId, towerIds, dispatcheDateStr } = params
    if (lacks(params, 'kpiId deptId executiverId dispatcheDateStr lineId towerIds')) return { flag: '保存失败' }
    const texts = { taskName: decodeURI(params.taskName ?? ''), remarks: decodeURI(params.remarks ?? '') }
    const task = { kpiId, kpiCode: kpiById(kpiId)?.code, deptId, executiverId, towerIds, dispatcheDateStr, ...texts }
    // One request can add several tasks, since `recordsOf` answers with a list made from
    // `towerIds`.
    taskRecords(world).unshift(...recordsOf(world, task))
    return { flag: '保存成功' }
  },
  'POST /olvuXjKpiTask/getItemFormulas': ({ kpiId }) => ({
    t: leaves(kpiById(kpiId)?.items).flatMap(({ id, formulaCal }) => (formulaCal ? { itemId: id, formulaCal } : [])),
  }),
  'POST /olvuXjKpiTask/addOlvuXjKpiRecord'(params, world) {
    // Checked before `addRecord`, so a refused request leaves no record without a task.
    const task = taskRecords(world).find(record => record.id === params.taskRecordId)
    if (!task || lacks(params, `${needed} deptId companyId`)) return no('保存失败', '0')
    const { id, kpiStatis, signPic } = addRecord(world, params, ['objNames', 'remarks', 'location'])
    // `signPic` may still be a bare file name at this point; `attach` replaces it in the task and
    // in the record when the picture comes.
    Object.assign(task, { finished: true, recordId: id, status: kpiStatis, signPic })
    return { status: '1' }
  },
  'GET /olvuXjKpiTask/getItemList': ({ kpiId }) => ({
    t: leaves(kpiById(kpiId)?.items).map(({ itemCode, itemName, remarks }) => ({ itemCode, itemName, remarks })),
  }),
  'POST /olvuXjKpiTask/saveRecord'({ id, itemValues = '', status, remarks }, world) {
    const task = taskRecords(world).find(one => one.id === id)
    // A task without a `recordId` finds no record, so only one that was finished by an inspection
    // can be corrected.
    const record = inspections(world).find(inspection => inspection.id === task?.recordId)
    if (!task || !record) return { flag: '保存失败' }
    const items = leaves(kpiById(task.kpiId)?.items)
    // The sent entries replace all former values; an item that is not sent loses its value.
    record.values = {}
    // an entry is an item's code, "668", and the value, which can hold commas
    for (const entry of itemValues.split(/,(?=[A-Z]\d+668)/)) {
      // "A016681,A026683,5" is split into "A016681" and "A026683,5", as the last comma is not
      // followed by a code. The first gives A01 the value "1", the second gives A02 "3,5".
      // Comparing the code together with its 668 keeps B1 from matching an entry of B11.
      const item = items.find(({ itemCode }) => entry.startsWith(`${itemCode}668`))
      if (item) record.values[item.id] = decodeURI(entry.slice(item.itemCode.length + 3))
    }
    // Task and record both hold the result, so they change together. An empty status leaves both
    // as they were.
    if (status) {
      task.status = status
      record.kpiStatis = status
    }
    if (remarks) record.remarks = decodeURI(remarks)
    return { flag: '保存成功' }
  },
}

export const answers: Answers = { ...records, ...tasks }
