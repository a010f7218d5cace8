import { decodedTwice } from '@/core/decodedTwice'
import type { DictItem } from '@/core/dicts'
import { gradeNamed } from '@/domain/danger/grades'
import { spokenTime } from '@/kit/dates/format'
import { dictionaries, type Dictionary, type Field, visible } from '@/kit/form'
import type { RowLook } from '@/kit/list'
import type { Fact } from '@/kit/record/Facts.vue'
import { type Case, type CodedMember, codedMembers, get, type TextMember, textMembers } from './requests'

/** A case in a form: each code has its label beside it, and `danwei` is the unit of the number of trees. */
export type CaseForm = Partial<Record<TextMember | CodedMember | `${CodedMember}Name` | 'danwei', string>>

const caseDict = dictionaries(async type => (await get<DictItem[]>('/olvuHiddenDangerYJ/getDicts', { type })).t, 'case')
export const dicts: Record<CodedMember, Dictionary> = {
  dangerSources: caseDict('DANGER_RESOURSE'),
  treeLine: caseDict('TREE_LINE'),
  majorType: caseDict('MAJOR_TYPE'),
  defectType: caseDict('DEFECT_TYPE'),
  common: caseDict('yes_no'),
  dangerRange: caseDict('defect_danger_range'),
}
const labels: Record<CodedMember, Record<string, string>> = {
  dangerSources: { 1: '安全大检查', 2: '人工巡视' },
  treeLine: { 1: '树前线后', 2: '树后线前' },
  majorType: { 1: '输电', 2: '配电', 3: '变电' },
  defectType: { 1: '建筑类', 2: '施工类', 3: '树竹类', 4: '其他' },
  common: { 0: '否', 1: '是' },
  dangerRange: { 1: '危险点', 2: '一般隐患', 3: '重大隐患' },
}
/** The label of a code, known without its dictionary. */
export function labelOf(record: Pick<Case, CodedMember>, member: CodedMember): string | undefined {
  const code = record[member] ?? ''
  // any text may stand there: "constructor" is a member of every object
  const label = Object.hasOwn(labels[member], code) ? labels[member][code] : undefined
  const isOtherGrade = !label && !!code && member === 'dangerRange'
  return isOtherGrade ? '其他' : label
}

/** How serious a case is, with its mark. */
export const caseGrade = (record: Case) => gradeNamed(labelOf(record, 'dangerRange'))

export const coded = (member: CodedMember, label: string, dict = dicts[member]): Field<CaseForm> => ({
  key: member,
  labelKey: `${member}Name`,
  // a code without a label is not shown
  knownOnly: true,
  label,
  offers: dict,
})
/**
 * For a field that only some classes of hazards have: "1" buildings, "2" construction sites, "3" trees. A hazard of
 * another class, or of none yet, has all fields.
 */
const onlyFor =
  (...classes: string[]) =>
  ({ defectType = '' }: CaseForm) =>
    classes.includes(defectType) || !['1', '2', '3'].includes(defectType)

const treeUnits = ['棵/亩', '棵']
export const field = {
  simpleRemarks: { key: 'simpleRemarks', label: '隐患简题' },
  recordRemarks: { key: 'recordRemarks', label: '隐患描述', type: 'area' },
  position: { key: 'position', label: '隐患位置' },
  graveRemarks: { key: 'graveRemarks', label: '可能后果' },
  distance: { key: 'distance', label: '净空距离', type: 'number', unit: 'm', placeholder: '导线对地/树竹距离' },
  temperature: { key: 'temperature', label: '温度', type: 'number', signed: true, unit: '℃' },
  dangerSources: coded('dangerSources', '隐患来源'),
  dangerRange: coded('dangerRange', '隐患级别'),
  majorType: coded('majorType', '专业分类'),
  defectType: coded('defectType', '详细分类'),
  common: coded('common', '是否公有'),
  fxdept: { key: 'fxdept', label: '相关单位', placeholder: '建设单位或相关单位' },
  fxllr: { key: 'fxllr', label: '联系人', placeholder: '建设负责人或户主信息' },
  constructionUnit: { key: 'constructionUnit', label: '施工单位', when: onlyFor('1', '2') },
  constructionUnitUser: { key: 'constructionUnitUser', label: '施工负责人', when: onlyFor('1', '2') },
  dateSilp: { key: 'dateSilp', label: '施工工期', when: onlyFor('1', '2') },
  dangerArea: { key: 'dangerArea', label: '建筑面积', when: onlyFor('1') },
  tree: { key: 'tree', label: '树种', when: onlyFor('3') },
  treeNum: { key: 'treeNum', label: '树木数量', type: 'number', when: onlyFor('3') },
  danwei: {
    key: 'danwei',
    label: '数量单位',
    type: 'radio',
    items: treeUnits.map(label => ({ label, value: label })),
    when: onlyFor('3'),
  },
  treeLine: { ...coded('treeLine', '树线关系'), when: onlyFor('3') },
} satisfies Record<string, Field<CaseForm>>
type FieldName = keyof typeof field
export const fieldsOf = (...names: FieldName[]): Field<CaseForm>[] => names.map(name => field[name])

export const particulars: FieldName[] = [
  'majorType',
  'defectType',
  'common',
  'fxdept',
  'fxllr',
  'constructionUnit',
  'constructionUnitUser',
  'dateSilp',
  'dangerArea',
  'tree',
  'treeNum',
  'danwei',
  'treeLine',
  'temperature',
]

/** A stored case as a form holds it: the numbers without the units that their fields show. */
export function formOf(record: Case, fields: readonly Field<CaseForm>[]): CaseForm {
  const form: CaseForm = {}
  for (const member of [...textMembers, ...codedMembers]) form[member] = String(record[member] ?? '')
  form.danwei = treeUnits.find(unit => String(record.treeNum).includes(unit)) ?? '棵'
  for (const unit of treeUnits) form.treeNum = form.treeNum?.replace(unit, '')
  for (const { key, unit } of fields) {
    if (unit) form[key] = form[key]?.replace(unit, '')
  }
  return form
}

/**
 * What a request says of these fields: texts with their units, codes as they are. The text of a hidden field goes out
 * empty, and a code that is only shown does not go out.
 */
export function sentFields(fields: readonly Field<CaseForm>[], form: CaseForm) {
  const texts: Partial<Record<TextMember, string>> = {}
  const codes: Partial<Record<CodedMember, string>> = {}
  const shown = visible(fields, form)
  for (const member of textMembers) {
    const textField = fields.find(({ key }) => key === member)
    if (!textField) continue
    const unit = textField.unit ?? (member === 'treeNum' ? form.danwei : undefined)
    const text = (form[member] ?? '') + (unit ?? '')
    texts[member] = shown.includes(textField) ? text : ''
  }
  for (const member of codedMembers) {
    if (fields.some(({ key, readonly }) => key === member && !readonly)) codes[member] = form[member] ?? ''
  }
  return { ...decodedTwice(texts), ...codes }
}

const isCoded = (member: TextMember | CodedMember): member is CodedMember => member in labels
export function caseFacts(record: Case): Fact[] {
  // a field that was left empty may be stored as its unit alone
  const text = (member: TextMember) => String(record[member] ?? '').replace(/^(m|℃|㎡|棵|棵\/亩)$/, '')
  const fact = (member: TextMember | CodedMember): Fact => [
    field[member].label,
    isCoded(member) ? labelOf(record, member) : text(member),
  ]
  return [
    ['上报人', [record.empName, record.unitName].filter(Boolean).join(' ')],
    ['上报时间', record.recordStartTimeStr],
    ['隐患来源', labelOf(record, 'dangerSources') ?? '未选择'],
    ['隐患级别', caseGrade(record)],
    ...(['recordRemarks', 'position', 'distance', 'graveRemarks'] as const).map(fact),
    ...particulars.filter(name => name !== 'danwei').map(fact),
    ['风险分类', [record.sdssStr, record.sbbjStr, record.fxlxStr].filter(Boolean).join(' ')],
  ]
}

/** A case in a list. */
export const caseRow = (row: Case): RowLook => ({
  title: row.towerName,
  grade: caseGrade(row),
  lines: [
    row.simpleRemarks || row.recordRemarks,
    row.task?.name && `当前环节：${row.task.name}`,
    [row.empName, spokenTime(row.recordStartTimeStr)].filter(Boolean).join('　'),
  ],
})
