import { loading } from '@/core/feedback'
import {
  type Clamp,
  kindsOfFitting,
  clampCaveat,
  clampChecks,
  crimpParts,
  crimpsInWords,
  type Fitting,
  fittings,
  judgeClamp,
  layoutOfGrade,
  layoutOfSizes,
  mountingFields,
  onConductor,
  savedSizes,
  sizesOf,
  spanSeparator,
} from '@/domain/measure/clamps'
import type { FormParams } from '@/domain/measure/kinds'
import { storedVerdicts } from '@/domain/measure/storedVerdicts'
import { alwaysEmptying, lineField, spanField, spanName } from '@/domain/measure/places'
import { type Field, itemsOf, type Member, membersOf, textOf } from '@/kit/form/fields'
import { orNothing } from '@/kit/load/orNothing'
import type { StoredClampNames } from '../assumed'
import { closing } from '../frame/formTable'
import { measureForm } from '../frame/measureForm'
import { measureList } from '../frame/measureList'
import { gradeEntry, gradeOfLine, server, type ServerSpan, spanFrom, spanOf } from '../frame/source'

export interface StoredClamp extends Clamp, StoredClampNames {
  status?: Fitting
  isQualified?: string
  testingPersonnel?: string
}
const storedVerdict = storedVerdicts.olvuTubeLine
const read = (row: StoredClamp): Clamp => ({
  ...row,
  towerNo: row.startTowerNo ? spanName(row, spanSeparator) : row.towerNo,
  checkType: layoutOfSizes(row),
  examiner: row.testingPersonnel,
  examinerName: row.testingPersonnelName,
})

/** The ground wire's sleeve is only located: it has no sizes, and no verdict. */
const isOnlyLocated = (fitting: Fitting) => fitting === '4'
/**
 * In what the four fittings differ. `limit` is the member of a span that holds the largest size allowed (压接后对边尺寸S);
 * `sent` is what is saved beside the sizes.
 */
const variants = {
  '1': { limit: 'wireTubeValue', sent: ['seat', 'oppositeCrimping'] },
  '2': { limit: 'wireTubeValue', sent: ['installLine', 'spacerDistance', 'oppositeCrimping'] },
  '3': { limit: 'groundTubeValue', sent: ['installLine', 'weldingSize', 'oppositeCrimping'] },
  '4': { limit: undefined, sent: ['spacerDistance'] },
} as const

export const tubeLineListCtrl = ({ type }: { type: Fitting }) =>
  measureList<StoredClamp>({
    kind: kindsOfFitting[type],
    title: `${fittings[type]}测量`,
    read,
    lines: row => [
      row.phaseName,
      ...(isOnlyLocated(type) ? [`距大号侧间隔棒 ${row.spacerDistance || '—'} m`] : crimpsInWords(row)),
    ],
    storedVerdict,
    tapOnlyShows: true,
  })

/** A line without a grade gets an empty one, which replaces that of the line chosen before. */
const linesWithGrades = async () =>
  (await server.spanLines()).map(line => ({ ...line, voltageGrade: line.voltageGrade ?? '' }))

/**
 * Finds by the line's voltage which sizes its fittings have. If the request for the voltage fails, the form shows no
 * sizes: with a single field, a bundle that has eight sizes could pass although seven were not measured.
 */
async function setWeldingSizeHtml(record: Clamp) {
  const { lineId } = record
  const grade = record.voltageGrade || (await gradeOfLine(lineId))
  const inWords = (await gradeEntry(grade))?.label ?? grade
  if (record.lineId === lineId) record.checkType = layoutOfGrade(inWords)
}

const seat: Field<Clamp> = { key: 'seat', label: '位置', dict: server.dict('ysxl_seat') }
/** The choices of a field are fetched as the form opens; where there are none, no list opens. */
function intDictValue(field: Field<Clamp>): Field<Clamp> {
  if (!field.dict) return field
  void orNothing(itemsOf(field))
  return { ...field, dict: () => itemsOf(field).then(items => (items?.length ? items : undefined)) }
}

export function addTubeLineCtrl({ status, ...params }: FormParams<StoredClamp> & { status: Fitting }) {
  const { limit, sent } = variants[status]
  const name = fittings[status]
  const isJudged = !isOnlyLocated(status)
  const hasSeat = sent.some(member => member === 'seat')
  const mounting = [...mountingFields(status, server), ...(hasSeat ? [seat] : [])].map(intDictValue)
  const ofSpan = (span: ServerSpan): Clamp => (limit ? { oppositeCrimping: textOf(span[limit]) } : {})
  async function layOutByLine(record: Clamp) {
    if (onConductor(status) && record.lineId && !record.checkType) await loading(() => setWeldingSizeHtml(record))
  }

  return measureForm<Clamp, StoredClamp>(
    {
      kind: kindsOfFitting[status],
      titles: [`新建${name}测量`, `${name}测量记录`, `${name}复检`],
      place: [
        alwaysEmptying<Clamp>({
          ...lineField<Clamp>(linesWithGrades, ['askedGrade', 'askedGradeName']),
          changed(record) {
            delete record.checkType
            return orNothing(layOutByLine(record))
          },
        }),
        spanField<Clamp, ServerSpan>(server, spanSeparator, ofSpan),
      ],
      parts: record => [{ title: '安装', fields: mounting }, ...crimpParts(status, record), closing],
      read,
      async placeOf(record) {
        const span = await spanOf(record)
        return span && { towerNo: spanName(span, spanSeparator) }
      },
      completeStored: record => orNothing(layOutByLine(record)),
      prepare: layOutByLine,
      async completeForTask(record) {
        const [span] = await Promise.all([
          orNothing(spanFrom(record.lineId, record.towerId)),
          orNothing(layOutByLine(record)),
        ])
        Object.assign(
          record,
          { towerId: span?.id, towerNo: span && spanName(span, spanSeparator) },
          span && ofSpan(span),
        )
      },
      measured: (record): Member<Clamp>[] => (isJudged ? sizesOf(status, record) : ['spacerDistance']),
      subject: ['installPhase', 'seat', 'installLine', 'spacerDistance'],
      ...(isJudged && { judge: record => judgeClamp(status, record), storedVerdict }),
      checks: record => clampChecks(status, record),
      caveat: record => clampCaveat(status, record),
      dayLimit: !onConductor(status),
      url: '/olvuTubeLine/save',
      params: (record, verdict) => ({
        status,
        ...membersOf(record, ['lineId', 'towerId', 'installPhase', ...sent, 'inspectionDate']),
        ...(onConductor(status) && savedSizes(status, record)),
        isQualified: verdict?.code,
        testingPersonnel: record.examiner ?? '',
      }),
    },
    params,
  )
}
