import { account } from '@/core/context'
import { companyConfig } from '@/domain/baseData/baseData'
import { kindName } from '@/domain/danger/dangerRecord'
import { dangerRecords, formColumnsOf } from '@/domain/local/dangers'
import { levelNames } from '@/domain/local/riskLibrary'
import { dropDraft, hasDraft } from '@/kit/saving'
import { isInDoubt } from '@/kit/upload/outcomes'
import type { EditionName, ReportForm } from './editions'
import { type KeptDanger, keptDangers } from './keptDangers'

/** A problem that waits on the phone, with all that its form showed. */
export interface StoredReport {
  id: string
  startTimeStr?: string
  form: ReportForm
}

/**
 * Whether the user may still correct his report, or delete it: as soon as it may have arrived, he finds it among those on the
 * server. A defect of an acceptance has a form of its own.
 */
export async function mayChange(id: string) {
  const row = await dangerRecords.one({ id, account: account() })
  const hasSetOut = !row || !!row.posted || !!row.carried || (await isInDoubt(id))
  return !hasSetOut && row.danger_sources !== '1'
}

/** Corrections are kept by the report that they are for. */
export const changesOf = (id: string) => `offlineChange_${id}`
export const dropChanges = (id: string) => dropDraft(changesOf(id))
/** What the user has to know before his reports go up, all or those `at` some towers: he has begun corrections. */
export async function unsavedChanges(at?: readonly unknown[]) {
  const reports = (await keptDangers()).filter(({ recordTower }) => !at || at.includes(recordTower))
  const towers = reports.filter(({ id }) => hasDraft(changesOf(id))).map(({ towerName }) => towerName || '未命名杆塔')
  const names = [...new Set(towers)].join('、')
  return names && `${names}的风险记录有尚未保存的修改，上传的将是修改前的内容。`
}

/** The form with which a problem was reported: its columns tell. */
async function editionOf({ defect_type, recordTowerName }: KeptDanger): Promise<EditionName> {
  if (defect_type) return 'upgraded'
  if (recordTowerName) return 'dayPlan'
  return (await companyConfig('YUNJIAN_DANGER_FLAG')) === '1' ? 'maintenance' : 'plain'
}
/** What the form opens with to show a problem again. */
export async function storedReport(row: KeptDanger): Promise<{ edition: EditionName; stored: StoredReport }> {
  const edition = await editionOf(row)
  const names = await levelNames(row)
  const [device, part] = [names.sdsbStr ?? row.SDSBSTR, names.sbbjStr ?? row.SBBJSTR]
  const form: ReportForm = {
    ...formColumnsOf(row),
    tower: row.recordTower
      ? {
          id: row.recordTower,
          towerName: row.towerName,
          lineId: row.recordLine,
          longitude_gps: row.recordJdGps,
          latitude_gps: row.recordWdGps,
        }
      : undefined,
    dangerRecordType: row.dangerRecordType === '0' ? '' : row.dangerRecordType,
    typeName: kindName(row.dangerRecordType),
    gradeName: row.gradeStr,
    keys: '',
    entity: {
      sdss_value: row.SDSS,
      sdss_value_str: names.sdssStr ?? row.sdssstr,
      sblx_value: row.SBLX,
      sblx_value_str: names.sblxStr ?? row.SBLXSTR,
      sdsb_value: row.SDSB,
      sdsb_value_str: device,
      sbbj_value: row.SBBJ,
      // only the upgraded form has a row for each of the two
      sbbj_value_str: edition === 'upgraded' ? part : [device, part].filter(Boolean).join('-'),
      fxlx_value: row.FXLX,
      fxlx_value_str: names.fxlxStr ?? row.FXLXSTR,
      fxbx_value: row.FXBX,
      fxbx_value_str: names.fxbxStr ?? row.FXBXSTR,
      fxdj_value_str: names.fxdjStr,
    },
    recordRemarks: row.recordRemarks ?? '',
  }
  return { edition, stored: { id: row.id, startTimeStr: row.startTimeStr, form } }
}
