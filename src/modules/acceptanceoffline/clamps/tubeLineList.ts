import { type Answers, backOrGoto, goto, gotoDetail } from '@/core/screens'
import { mine, newestFirst, tubeLines } from '@/domain/local/measurements'
import {
  allSizes,
  kindsOfFitting,
  type Clamp,
  crimpsInWords,
  exceedsS,
  type Fitting,
  fittings,
  type Size,
  sizeLabel,
  spanSeparator,
} from '@/domain/measure/clamps'
import { shown, verdicts } from '@/domain/measure/measurement'
import { spokenTime } from '@/kit/dates/format'
import type { Field } from '@/kit/form/fields'
import { localDetail, type Place } from '../frame/localForm'
import { localList } from '../frame/localList'
import { labelsOf, spanOf } from '../frame/source'
import { columnOf, gradeOfLine } from './columns'

async function loadData(status: string) {
  const rows = await tubeLines.all({ ...mine(), status }, newestFirst())
  const spans = await Promise.all(rows.map(row => spanOf(row.tower_id)))
  const grades = await Promise.all(rows.map(row => gradeOfLine(row.line_id)))
  const [phase, position] = await Promise.all(['install_phase_type', 'install_line_type'].map(labelsOf))
  return rows.map((row, at) => ({
    id: row.id,
    status: row.status,
    lineId: row.line_id,
    towerId: row.tower_id,
    line_name: spans[at]?.line_name ?? '',
    start_tower_no: spans[at]?.start_tower_no ?? '',
    end_tower_no: spans[at]?.end_tower_no ?? '',
    voltageGradeStr: grades[at],
    installPhase: row.install_phase,
    installPhaseStr: phase(row.install_phase),
    installLine: row.install_line,
    installLineStr: position(row.install_line),
    installPosition: row.install_position,
    spacerDistance: row.spacer_distance,
    clampOutleStr: row.clamp_outle,
    overhangClampedStr: row.overhang_clamped,
    oppositeCrimpingStr: row.opposite_crimping,
    ...(Object.fromEntries(allSizes.map(size => [`${size}Str`, row[columnOf(size)]])) as SizeTexts),
    isQualified: row.is_qualified,
    remarks: row.remarks,
    inspectionDate: row.create_date,
    testingPersonnel: row.user_id,
  }))
}
type SizeTexts = Partial<Record<`${Size}Str`, string>>
export type ClampRow = Awaited<ReturnType<typeof loadData>>[number]

const details = {
  '1': 'offline_tubeLineDetail',
  '2': 'offline_tubeLinexjDetail',
  '3': 'offline_tubeLinednDetail',
  '4': 'offline_tubeLinedjDetail',
} as const
const forms = {
  '1': 'offline_addTubeLine',
  '2': 'offline_addTubeLinexj',
  '3': 'offline_addTubeLinedn',
  '4': 'offline_addTubeLinedj',
} as const
/** The kind of fitting by a record's status. An unknown one counts as "4". */
const fittingOf = (status: unknown) => (String(status) in fittings ? String(status) : '4') as Fitting
/** The ground wire's sleeve is only located: it has no sizes, and no verdict. */
const isSleeve = (row: ClampRow) => fittingOf(row.status) === '4'
const spanOfRow = (row: ClampRow) => row.start_tower_no && row.start_tower_no + spanSeparator + row.end_tower_no
const asClamp = (row: ClampRow): Clamp => ({
  oppositeCrimping: row.oppositeCrimpingStr,
  ...Object.fromEntries(allSizes.map(size => [size, row[`${size}Str`]])),
})
const measuredSizes = (row: ClampRow) => allSizes.filter(size => row[`${size}Str`])

const whatWasMeasured = (row: ClampRow) =>
  isSleeve(row) ? [`距大号侧间隔棒 ${row.spacerDistance || '—'} m`] : crimpsInWords(asClamp(row))

/** The span of a saved fitting, under the names of the form. */
const placeOf = (row: ClampRow): Place<Clamp> => [
  { lineId: row.lineId, lineName: row.line_name },
  { towerId: row.towerId, towerNo: spanOfRow(row) },
]

/** Opened from the form, it answers the span that is to be measured once more. */
export const offline_tubeLineListCtrl = ({ status, answer }: { status: string } & Answers<Place<Clamp>>) =>
  localList<ClampRow>({
    title: `${fittings[fittingOf(status)]}记录`,
    rows: () => loadData(status),
    failed: row => row.isQualified === '2',
    look: row => ({
      title: `${row.line_name} ${spanOfRow(row)}`.trim() || '档距已不在本机',
      right: verdicts().byCode(row.isQualified)?.text,
      lines: [`${row.installPhaseStr} ${row.installLineStr}`, ...whatWasMeasured(row), spokenTime(row.inspectionDate)],
    }),
    // the form may lie below with a measurement begun in it: with a second form that measurement could be saved twice
    add: () => backOrGoto(forms[fittingOf(status)]),
    again: row => (answer ? answer(placeOf(row)) : goto(forms[fittingOf(status)], { at: placeOf(row) })),
    gotoDetail: row => gotoDetail(details[fittingOf(row.status)], row),
    remove: ({ id }) => [tubeLines.remove({ id })],
    url: '/olvuTubeLine/uploadTubLineRecord',
    body: tubLineList => ({ tubLineList }),
    kind: kindsOfFitting[fittingOf(status)],
  })

type Detail = ClampRow & { span: string }
const ifFilled = (field: Field<Detail>): Field<Detail> => ({ ...field, when: row => !!row[field.key] })

export function offline_tubeLineDetailtCtrl({ item }: { item: ClampRow }) {
  return localDetail<Detail>({
    title: `${fittings[fittingOf(item.status)]}详情`,
    load: async () => ({ ...item, span: spanOfRow(item) }),
    parts: () => [
      {
        title: '测量位置',
        fields: [
          shown('line_name', '线路名称'),
          shown('voltageGradeStr', '电压等级'),
          shown('span', '档号'),
          shown('installPhaseStr', '安装相别'),
          ifFilled(shown('installLineStr', '安装位置')),
        ],
      },
      {
        title: '测量数据',
        fields: [
          ifFilled(shown('spacerDistance', isSleeve(item) ? '距大号侧间隔棒距离' : '距大号侧距离', 'm')),
          ...measuredSizes(item).map(size => ({
            ...shown<Detail>(`${size}Str`, sizeLabel(size), 'mm'),
            warns: () => exceedsS(asClamp(item), size),
          })),
          ifFilled(shown('oppositeCrimpingStr', '压接后对边尺寸S', 'mm')),
          shown('inspectionDate', '测量时间'),
          shown('remarks', '备注'),
        ],
      },
    ],
    verdict: isSleeve(item) ? undefined : () => verdicts().of(String(item.isQualified) === '1'),
  })
}
