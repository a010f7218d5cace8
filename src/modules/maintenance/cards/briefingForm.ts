import { asList } from '@/core/locals'
import { type Field, nameRow, repeated } from '@/kit/form'
import type { Briefing, BriefingTick, CardNumber, CheckAnswer, Division } from './requests'

export interface BriefingForm {
  id: string
  rwdId: string
  lineName: string
  /** The control cards that it covers. */
  cards: CardNumber[]
  /** The control card by which the crew was briefed. */
  kzkId: string
  divisions: Division[]
  safeFlag: string
  teFlag: string
  /** The names of the ticked boxes, joined by commas. */
  ticks: string
  /** By the id of the check item. */
  answers: Record<string, Omit<CheckAnswer, 'textId'>>
}

const yesOrNo = [
  { value: '01', label: '是' },
  { value: '02', label: '否' },
]
const boxes: { value: BriefingTick; label: string }[] = [
  { value: 'gzpFlag1', label: '工作票：工作任务' },
  { value: 'gzpFlag2', label: '工作票：停电范围' },
  { value: 'gzpFlag3', label: '工作票：安全措施' },
  { value: 'rwdFlag1', label: '任务单：工作地点' },
  { value: 'rwdFlag2', label: '任务单：人员分工' },
  { value: 'rwdFlag3', label: '任务单：安全措施' },
]
const noDivision = () => ({ workContent: '', workUser: '' })

/** A text without which a row that is begun is left out of the save. */
export const needed = <R extends object>(key: Field<R>['key'], label: string): Field<R> => ({
  key,
  label,
  caution: row => (!row[key] && Object.values(row).some(Boolean) ? '未填，此行不会保存' : undefined),
})

export const divisionFields = [
  repeated<BriefingForm>({
    key: 'divisions',
    label: '分工',
    fields: [needed('workContent', '工作内容'), { key: 'workUser', label: '人员' }],
    fresh: noDivision,
    least: 1,
  }),
]
export const toldFields: Field<BriefingForm>[] = [
  { key: 'safeFlag', label: '安全措施已交底', type: 'radio', items: yesOrNo },
  { key: 'teFlag', label: '技术措施已交底', type: 'radio', items: yesOrNo },
  { key: 'ticks', label: '已宣读的内容', type: 'ticks', items: boxes },
]
export const checkFields = (label: string): Field<BriefingForm['answers'][string]>[] => [
  { key: 'oflag', label, type: 'radio', items: yesOrNo },
  { key: 'remarks', label: '备注' },
]

/** The rows have no ids, and go by the work that they name: two of the crew may choose the people for it. */
export function nameDivisions(form: BriefingForm) {
  for (const row of form.divisions) nameRow(row, row.workContent)
  return form
}
export function formOf({ id, rwdId, ...briefing }: Briefing): BriefingForm {
  const record = briefing.workSafeDeliveryRecord ?? {}
  // without the number that the server adds
  const divisions = asList(briefing.workPersonDivisionArr).map(({ workContent, workUser }) => ({
    workContent,
    workUser,
  }))
  const answers = asList(briefing.safeData?.workJobOperationRecordList)
  return nameDivisions({
    id,
    rwdId,
    lineName: record.lineName ?? '',
    cards: asList(briefing.jCodeList),
    kzkId: record.kzkId ?? '',
    divisions: divisions.length ? divisions : [noDivision()],
    safeFlag: record.safeFlag ?? '',
    teFlag: record.teFlag ?? '',
    ticks: boxes.flatMap(({ value }) => (record[value] === '01' ? value : [])).join(','),
    answers: Object.fromEntries(answers.map(({ textId, oflag, remarks }) => [textId, { oflag, remarks }])),
  })
}

/** What a save and a signature both carry. */
export function collected({ divisions, safeFlag, teFlag, ticks }: BriefingForm) {
  const rows = divisions
    .map(({ workContent, workUser }, at) => ({ workType: '02', workNo: String(at + 1), workContent, workUser }))
    .filter(row => row.workContent)
  return {
    // rows whose first one names nobody are never sent: `checkDivision` stops the user before
    ...(rows[0]?.workUser && { workPersonDivisionArr: rows }),
    ...(safeFlag && { safeFlag }),
    ...(teFlag && { teFlag }),
    ...Object.fromEntries(ticks.split(',').flatMap(name => (name ? [[name, '01']] : []))),
  }
}
