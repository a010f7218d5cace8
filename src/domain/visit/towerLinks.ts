import { alert, busy, showToastTop } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { goto, type StateTaking } from '@/core/screens'
import { kindName } from '@/domain/danger/dangerRecord'
import { isOM } from '@/domain/danger/edition'
import { heldByOther } from '@/domain/towers/patrolEntry'
import type { Tower } from '@/domain/towers/records'
import { unrefusedBare } from '@/kit/load'
import type { CheckInTarget, PendingNote, TowerDanger } from './target'

export function openReport(
  tower: CheckInTarget,
  normal: StateTaking<{ item: CheckInTarget }> = 'defectsUpgradesReport',
) {
  tower.isXunShiFlag = 1
  goto(isOM() ? 'defectsReportYJ' : normal, { item: tower })
}
/** The risk records of a tower that are still open; those of the O&M edition have a list of their own. */
export function openTowerRisks(recordTower: string, { om = isOM() } = {}) {
  if (om) return goto('defectsListYJ', { params: { recordTower } })
  goto('defectsList', {
    all: true,
    readOnly: true,
    appName: '风险记录',
    type: '6',
    params: { onFinish: '1', recordTower },
  })
}
/** What is wrong at a tower, as `DangerLines.vue` draws it. */
export const dangerLines = (dangers: readonly TowerDanger[] = []) =>
  dangers.map(({ dangerRecordType, recordRemarks }) => ({
    label: kindName(dangerRecordType),
    text: recordRemarks || '暂无描述',
    mild: String(dangerRecordType) !== '2',
  }))
export function openDanger({ id, dangerRecordType }: TowerDanger) {
  if (!isOM()) return goto('defectsUpgradesShenHeDetail', { item: id })
  if (String(dangerRecordType) === '1') return goto('dangerRecordDetails', { id })
  goto('recordShenHeDetailYJ', { item: id })
}

/** True when the user may open a tower. If somebody else's patrol is running there, he is told so. */
export function mayOpen(tower: CheckInTarget) {
  if (!heldByOther(tower)) return true
  void alert('巡视', `该杆塔已由${tower.opusername ?? '其他人员'}巡视，不可操作`)
  return false
}

/** The id of the tower, under whichever name the opener of its page has it. */
export const towerIdOf = ({ towerId, opobjid, id }: CheckInTarget) => towerId ?? opobjid ?? id

/** Quick notes of a patrol that still wait to be handled; `ssj` is what linemen call them. */
export async function pendingNotes(tower: CheckInTarget) {
  const params = { xsopId: tower.opId, towerId: tower.opobjid ?? tower.id }
  const answer = await http<PendingNote[]>({
    method: 'post',
    url: '/olvuScribblings/listForXunShi',
    params,
    timeout: 15_000,
  })
  if (ok(answer, '0')) tower.scribblings = asList(answer.t)
}

type NotePlace = Pick<Tower, 'voltageGrade' | 'voltageGradeStr' | 'lineId' | 'lineName' | 'towerNo'> & {
  towerId?: string
}
/** Opens the quick note form for a note of this patrol, or with an empty record to add one. */
export async function gotoSSJReport(tower: CheckInTarget, note: Partial<PendingNote>, show: '0' | '1' | '2') {
  if (!tower.opId) return alert('随手记添加', '请签到后再进行随手记添加！')
  const params = { towerId: towerIdOf(tower) }
  const answer = await busy('加载中...', () =>
    http<NotePlace | undefined>({
      method: 'post',
      url: '/olvuScribblings/getTowerMsgByTowerId',
      params,
      timeout: 15_000,
    }),
  )
  if (!ok(answer, '0') || !answer.t) return showToastTop(answer.flag || '未获取到杆塔信息')
  const { voltageGrade, voltageGradeStr, lineId, lineName, towerId, towerNo } = answer.t
  const qtSource = String(tower.major ?? '')
  const qtSourceStr = { 1: '专业巡视', 2: '专项巡视' }[qtSource]
  const place = { voltageGrade, voltageGradeStr, lineId, lineName, towerId, towerNo }
  goto('olvuScribblingsForm', { item_detail: { ...note, ...place, xsopId: tower.opId, qtSource, qtSourceStr, show } })
}

/** What applies at a tower that lies in a special control area. */
export interface SpecialArea {
  name?: string
  content?: string
}
export async function specialAreas(towerId: string) {
  const params = { towerId }
  return asList(await unrefusedBare<SpecialArea[]>({ method: 'get', url: '/xunshi/getTeshuquyuGuankongInfo', params }))
}
