import { getNowFormatDate } from '@/core/dates'
import { localDict } from '@/domain/baseData/baseData'
import { type DesignRow, designRows, sagColumns } from '@/domain/local/designSags'
import { textOf } from '@/kit/form'
import type { Offline } from '../definition'
import { labelsOf, orSay, phone, towerOf } from '../phone'
import { type Columns, inTable, type Saved } from '../phoneStore'
import { spanName } from '../places'
import { type Method, sagPlace } from './fields'
import { ratingByCode, type Sag, wireType } from './rating'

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
/** The names of the towers at both ends, of the voltage grade and of the phase. */
async function named(row: Sag) {
  const [start, end] = await Promise.all([row.towerId, row.observationTower].map(towerOf))
  const [grade, phase] = await Promise.all(['VOLTAGE_GRADE', 'olvu_xs_log_climax'].map(labelsOf))
  const ends = { startTowerNo: start?.tower_no ?? '', endTowerNo: end?.tower_no ?? '' }
  return {
    ...ends,
    lineName: start?.line_name ?? '',
    towerNo: spanName(ends, ' - '),
    voltageGradeStr: grade(row.voltageGrade),
    phaseStr: phase(row.phase),
  }
}

/** The columns of an angle: its degrees, minutes and seconds. */
export const angleColumns = <Name extends string>(column: string, name: Name) =>
  Object.fromEntries(
    (['D', 'F', 'M'] as const).map(part => [
      `${column}_${part.toLowerCase()}`,
      [`${name}${part}`, `${name}${part}Str`] as const,
    ]),
  )

interface OfflineSag<R extends Sag> {
  table: string
  /** The columns that only this kind has. */
  columns: Columns<R>
  sentIn: string
  url: string
  /** What the method takes from the chosen span: its length, and the tower's height or the span beside it. */
  lengths(row: DesignRow, record: R): Partial<R>
}
export function offlineSag<R extends Sag>(method: Method<R>, sag: OfflineSag<R>): Offline<R> {
  const { grade, line, phase, towers } = sagPlace(method, {
    lines: phone.lines,
    dict: localDict,
    sagSpans,
    take: (record, { row }) =>
      Object.assign(record, { designSags: sagColumns.map(column => textOf(row[column])) }, sag.lengths(row, record)),
  })
  return {
    place: [grade, line, phase, towers],
    kept: inTable<R>(
      sag.table,
      {
        voltage_grade: 'voltageGrade',
        line_id: 'lineId',
        phase: 'phase',
        // the towers at which the span begins and ends
        observatory_tower: ['towerId', 'observatoryTower'],
        observation_tower: 'observationTower',
        ...sag.columns,
        measured_sag: ['measuredSag', 'measuredSagStr'],
        design_sag: ['designSag', 'designSagStr'],
        inspection_date: ['inspectionDate', 'inspectionDateStr'],
        remarks: 'remarks',
        test_results: 'testResults',
        dept_id: 'deptId',
        user_id: ['examiner', 'userId'],
        create_date: 'createDate',
      },
      {
        sentIn: sag.sentIn,
        saved: (_, verdict) => ({ testResults: verdict?.code, createDate: getNowFormatDate() }) as Partial<Saved<R>>,
        named: row => named(row) as Promise<Partial<R>>,
        sentToo: ({ lineName, startTowerNo, endTowerNo, voltageGradeStr, phaseStr }) => ({
          lineName,
          startTowerNo,
          endTowerNo,
          voltageGradeStr,
          phaseStr,
        }),
      },
    ),
    // one that was saved without a rating has not passed
    storedVerdict: ({ testResults }) => ratingByCode(testResults || '0'),
    toastsRefusal: true,
    url: sag.url,
  }
}
