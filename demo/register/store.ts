import type { RegisterRecord, What } from '@/modules/register/requests'
import { openProblems } from '../risk/openProblems'
import { dangers, filesOf } from '../risk/dangers'
import { part, type World } from '../world'
import { classified } from './library'

/** Where a record stands; a defect shows it as its `defectStatus`. */
export const statuses = { inReview: '1', accepted: '2', eliminated: '3', returned: '4' }
export interface Kept extends RegisterRecord {
  towerId: string
  foundUser: string
  status: string
  createDate?: string
  /** Who has decided on it last. */
  reviewUser?: string
}
/** "1" a photo of the report, "2" one of the repair. They come before their record. */
export const photos = part(() => [] as { id: string; opid: string; fileType: string; filePath: string }[])
const kept = part(() => ({ defect: [] as Kept[], hazard: [] as Kept[] }))

type Open = ReturnType<typeof openProblems>['defects' | 'hazards'][number]
const openOnes = (world: World, what: What): Open[] => openProblems(world)[`${what}s`]

const reporters = ['u-zhaolei', 'u-zhouqiang', 'u-wangfang', 'u-chenfei', 'u-gaolin']
const { inReview, accepted, returned } = statuses
const turns = [inReview, returned, accepted, accepted, accepted, accepted, accepted]
/** The record behind a problem that is open at a tower, and was not reported here. It keeps its reporter and its time. */
function oldRecord(world: World, what: What, problem: Open): Kept {
  const { lineId, orders } = world.tower(problem.towerId)!
  const turn = Math.floor(orders / (what === 'defect' ? 4 : 5))
  // the first towers of a line have as many problems of each status
  const round = turn < 15 ? 3 : turns.length
  const reported = dangers(world).find(danger => danger.id === problem.id)
  const status = reported ? inReview : lineId === 'l-tq' ? accepted : turns[turn % round]
  const text = 'defectContent' in problem ? problem.defectContent : problem.hazardDescription
  const classes = classified(what, text)
  photos(world).push({ id: `photo-${problem.id}`, opid: problem.id, fileType: '1', filePath: '/img/photo.jpg' })
  return {
    ...problem,
    ...classes,
    ...(what === 'defect' ? { foundWay: '2' } : { hazardSources: '2', hazardJaneTopic: classes.hazardDetailTypeName }),
    lineId,
    foundUser: reported?.recordUserId ?? reporters[turn % reporters.length],
    createDate:
      reported?.recordStartTimeStr ??
      `2026-${lineId === 'l-tq' ? 11 : 12}-${String(24 - (turn % 24)).padStart(2, '0')} 10:20:00`,
    status,
    reviewUser: status === inReview ? undefined : 'u-sunhao',
    reviewComment: status === returned ? '照片看不清部位，请补拍' : undefined,
  }
}

/** One register, the latest first. Both servers keep the same, and every problem that a tower shows is in it. */
export function records(world: World, what: What) {
  const all = kept(world)[what]
  const known = new Set(all.map(record => record.id))
  const old = openOnes(world, what).flatMap(problem => (known.has(problem.id) ? [] : oldRecord(world, what, problem)))
  all.push(...old.sort((a, b) => b.createDate!.localeCompare(a.createDate!)))
  return all
}
export const recordOf = (world: World, what: What, id?: string) => records(world, what).find(record => record.id === id)

function takeOut(rows: { id: string }[], id: string) {
  const at = rows.findIndex(row => row.id === id)
  if (at >= 0) rows.splice(at, 1)
}
export function forget(world: World, what: What, id: string) {
  takeOut(records(world, what), id)
  takeOut(openOnes(world, what), id)
}
/** Stores a new or changed record; until it is eliminated, whoever comes near its tower sees it. */
export function keep(world: World, what: What, record: Kept) {
  forget(world, what, record.id)
  kept(world)[what].unshift(record)
  if (record.status === statuses.eliminated) return
  const { id, towerId, lineName = '', towerNo = '', defectContent = '', hazardDescription = '' } = record
  const { defects, hazards } = openProblems(world)
  const place = { id, towerId, lineName, towerNo }
  if (what === 'defect') defects.unshift({ ...place, defectLevels: String(record.defectLevels), defectContent })
  else hazards.unshift({ ...place, hazardLevel: String(record.hazardLevel), hazardDescription })
}

export const instanceOf = (record: Kept) => `proc-${record.id}`
/** A record as lists give it. */
export function asRow(world: World, what: What, record: Kept): RegisterRecord {
  const { status, reviewUser: _, createDate: foundDateStr, ...row } = record
  const step = { [inReview]: '审核', [returned]: '修改' }[status]
  const task = !step ? undefined : { id: `task-${row.id}`, name: step, procInstId: instanceOf(record) }
  const foundUserName = world.person(record.foundUser)?.empName
  return { ...row, foundUserName, foundDateStr, ...(what === 'defect' && { defectStatus: status, task }) }
}
export function asDetail(world: World, what: What, record: Kept, cloud: boolean): RegisterRecord {
  const pictures = photos(world).filter(photo => photo.opid === record.id && photo.fileType === '1')
  const { task: _, ...row } = asRow(world, what, record)
  return {
    ...row,
    // of a defect only its row in the list names the workflow
    ...(what === 'hazard' && { [cloud ? 'processSteps' : 'procInsId']: instanceOf(record) }),
    [what === 'defect' ? 'fxsbList' : 'sbFileList']: pictures.map(({ id, filePath }) => ({ id, filePath })),
    whAudioRecorderList: filesOf(world, record.id, 'voice1'),
  }
}
