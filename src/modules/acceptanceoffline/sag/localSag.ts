import { context } from '@/core/context'
import type { Statement } from '@/core/database'
import { localDict } from '@/domain/baseData/baseData'
import { type DesignRow, designRows, sagColumns } from '@/domain/local/designSags'
import { mine, newestFirst, stamps } from '@/domain/local/measurements'
import { type Part, remarks, shown } from '@/domain/measure/measurement'
import type { CheckType } from '@/domain/measure/kinds'
import { spanName } from '@/domain/measure/places'
import { type Method, ratingChecks, sagInWords, sagPlace } from '@/domain/measure/sag/fields'
import { ratingByCode, type Sag, wireType } from '@/domain/measure/sag/rating'
import { pick } from '@/core/feedback'
import { gotoNamed, returnTo, type StateName } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { type Field, type Member, textOf, withComputed } from '@/kit/form/fields'
import { localDetail, localForm, type Place } from '../frame/localForm'
import { localList } from '../frame/localList'
import { labelsOf, orSay, phone, towerOf } from '../frame/source'

/** A column of a sag's table, the name by which the server takes it, and the member of the form that fills it. */
export type Column<R> = readonly [column: string, sentAs: string, member?: Member<R>]
type Texts = Partial<Record<string, string>>
/** A saved sag as the phone's table has it, under the names of the columns. */
type StoredRow = Texts & { id: string }
/** The same sag, under the names by which the server takes it. */
export type SagRow = Texts & { id: string; startTowerNo?: string; endTowerNo?: string }

/** All in which the two offline ways of observing a sag differ. */
export interface LocalSag<R extends Sag> {
  kind: CheckType
  /** The method's name, for the titles. */
  name: string
  states: { list: 'offline_facheLineList' | 'offline_fallochiLineList'; add: StateName; detail: StateName }
  method: Method<R>
  fresh?: Partial<R>
  /** What the method takes from the chosen span: its length, and the tower's height or the span beside it. */
  lengths(row: DesignRow, record: R): Partial<R>
  table: {
    all(where: { account: string }, how: { order: string }): Promise<StoredRow[]>
    insert(row: Texts): Statement
    remove(where: { id: string }): Statement
  }
  /** The columns that only this kind has. */
  columns: Column<R>[]
  url: string
  bodyKey: string
}

const columnsOf = <R extends Sag>(sag: LocalSag<R>): Column<R>[] => [
  ['voltage_grade', 'voltageGrade', 'voltageGrade'],
  ['line_id', 'lineId', 'lineId'],
  ['phase', 'phase', 'phase'],
  // the towers at which the span begins and ends
  ['observatory_tower', 'observatoryTower', 'towerId'],
  ['observation_tower', 'observationTower', 'observationTower'],
  ...sag.columns,
  ['measured_sag', 'measuredSagStr', 'measuredSag'],
  ['design_sag', 'designSagStr', 'designSag'],
  ['inspection_date', 'inspectionDateStr', 'inspectionDate'],
  ['remarks', 'remarks', 'remarks'],
  ['test_results', 'testResults'],
  ['dept_id', 'deptId'],
  ['user_id', 'userId'],
  ['create_date', 'createDate'],
]

const closing = <R extends Sag>(): Part<R> => ({
  title: '其他',
  fields: [shown('examinerName', '测量人'), shown('inspectionDate', '测量时间'), remarks as Field<R>],
})

async function sagSpans(lineId: string, phase: string) {
  const rows = await orSay(designRows(wireType(phase), lineId), '本机没有该线路的设计弧垂，请先下载设计弧垂！')
  return rows?.map(row => ({
    startTowerId: row.start_tower,
    startTowerNo: row.start_tower_no,
    endTowerId: row.end_tower,
    endTowerNo: row.end_tower_no,
    row,
  }))
}

const sagsOf = (row: DesignRow) => sagColumns.map(column => textOf(row[column]))

export function localSagForm<R extends Sag>(sag: LocalSag<R>, at?: Place<R>) {
  const { method, states } = sag
  const { grade, line, phase, towers } = sagPlace(method, {
    lines: phone.lines,
    dict: localDict,
    sagSpans,
    take: (record, { row }) => Object.assign(record, { designSags: sagsOf(row) }, sag.lengths(row, record)),
  })
  const parts: Part<R>[] = [{ title: '测量位置', fields: [grade, line, phase, towers] }, ...method.parts, closing()]
  return localForm<R>({
    title: `新增${sag.name}观测`,
    draft: states.add,
    fresh: { ...sag.fresh, examiner: context.user.id, examinerName: context.user.empName } as Partial<R>,
    at,
    parts: () => parts,
    checks: record => ratingChecks(method, record),
    judge: record => method.compare(record).result,
    rows(record, verdict) {
      const values = withComputed(
        parts.flatMap(part => part.fields),
        record,
      )
      // columns without a member are filled by the verdict and by `stamps`
      const columns = columnsOf(sag).map(([column, , member]) => [column, textOf(member && values[member])])
      return [sag.table.insert({ ...Object.fromEntries(columns), test_results: verdict?.code, ...stamps() })]
    },
    toList: () => returnTo(states.list),
  })
}

async function loadData<R extends Sag>(sag: LocalSag<R>) {
  const gradeName = await labelsOf('VOLTAGE_GRADE')
  const phaseName = await labelsOf('olvu_xs_log_climax')
  async function listed(row: StoredRow): Promise<SagRow> {
    const start = await towerOf(row.observatory_tower)
    const end = await towerOf(row.observation_tower)
    return {
      id: row.id,
      ...Object.fromEntries(columnsOf(sag).map(([column, sentAs]) => [sentAs, row[column] ?? ''])),
      lineName: start?.line_name ?? '',
      startTowerNo: start?.tower_no ?? '',
      endTowerNo: end?.tower_no ?? '',
      voltageGradeStr: gradeName(row.voltage_grade),
      phaseStr: phaseName(row.phase),
    }
  }
  return Promise.all((await sag.table.all(mine(), newestFirst())).map(listed))
}
/** A saved sag under the names of the form. */
function read<R extends Sag>(sag: LocalSag<R>, row: SagRow) {
  const members = columnsOf(sag).flatMap(([, sentAs, member]) => (member ? [[member, row[sentAs]]] : []))
  return { ...row, ...Object.fromEntries(members), towerNo: spanName(row, ' - ') } as R
}
const failedRating = ratingByCode('0')!
/** A sag that was saved without a rating has not passed. */
const rating = (row: SagRow) => ratingByCode(row.testResults) ?? failedRating

/** Each phase of a span is measured by itself. Which is next is asked first: in the form that would empty the span. */
async function measureAgain<R extends Sag>(sag: LocalSag<R>, row: SagRow) {
  const next = await pick('极相', (await localDict('olvu_xs_log_climax')()) ?? [], ({ label }) => label)
  if (!next) return
  const { voltageGrade, lineId, lineName, towerId, towerNo, observationTower } = read(sag, row)
  const at = [
    { voltageGrade, voltageGradeStr: row.voltageGradeStr },
    { lineId, lineName },
    { phase: next.value, phaseStr: next.label },
    { towerId, towerNo, observationTower },
  ]
  gotoNamed(sag.states.add, { at })
}

export const localSagList = <R extends Sag>(sag: LocalSag<R>) =>
  localList<SagRow>({
    title: `${sag.name}记录`,
    rows: () => loadData(sag),
    failed: row => rating(row) === failedRating,
    look(row) {
      const { lineName, towerNo, phaseStr, measuredSag, designSag, deviationRate } = read(sag, row)
      return {
        title: lineName ? `${lineName} ${towerNo} ${phaseStr}` : '杆塔已不在本机',
        right: rating(row).text,
        lines: [...sagInWords(measuredSag, designSag, deviationRate), spokenTime(row.inspectionDateStr)],
      }
    },
    add: () => gotoNamed(sag.states.add),
    again: row => measureAgain(sag, row),
    gotoDetail: item => gotoNamed(sag.states.detail, { item }),
    remove: ({ id }) => [sag.table.remove({ id })],
    url: sag.url,
    body: rows => ({ [sag.bodyKey]: rows }),
    toastsRefusal: true,
    kind: sag.kind,
  })

export function localSagDetail<R extends Sag>(sag: LocalSag<R>, item: SagRow) {
  const parts: Part<R>[] = [
    {
      title: '测量位置',
      fields: [
        shown('voltageGradeStr', '电压等级'),
        shown('lineName', '线路名称'),
        shown('phaseStr', '极相'),
        shown('towerNo', '桩号'),
      ],
    },
    // without `computed` the fields show the values that were saved, and reckon none anew
    ...sag.method.parts.map(part => ({
      ...part,
      fields: part.fields.map(field => ({ ...field, computed: undefined })),
    })),
    closing(),
  ]
  return localDetail<R>({
    title: `${sag.name}详情`,
    // the phone lists the user's own sags only: he has measured this one
    load: async () => ({ ...read(sag, item), examinerName: context.user.empName }),
    parts: () => parts,
    verdict: () => rating(item),
  })
}
