import { account, context } from '@/core/context'
import { localDictItems } from '@/domain/baseData/baseData'
import { dangerFiles, dangerRecords, dangersAt, dsDangerRecords, type LocalDanger } from '@/domain/local/dangers'
import { dayTasks } from '@/domain/local/plans'
import { levelNames } from '@/domain/local/riskLibrary'
import { towers } from '@/domain/local/towers'

/** A problem on the phone as the lists show it. */
export interface KeptDanger extends LocalDanger {
  towerName: string
  sdssStr: string
  sbbjStr: string
  fxlxStr: string
  fxbxStr: string
  gradeStr?: string
  /** Its first photo. */
  filePath?: string
}

/** The tower of a plan or of a task need not be among the downloaded ones. */
const towerNameOf = async ({ recordTower, recordTowerName }: LocalDanger) =>
  (await towers.one({ id: recordTower }))?.tower_name ??
  recordTowerName ??
  (await dayTasks.one({ tower_id: recordTower }))?.tower_name

async function described(rows: LocalDanger[]) {
  const grades = await localDictItems('DANGER_TYPE_DESCRIBE_GRADE')
  async function describe(row: LocalDanger): Promise<KeptDanger> {
    const { sdssStr = '', sbbjStr = '', fxlxStr = '', fxbxStr = '' } = await levelNames(row)
    const towerName = (await towerNameOf(row)) ?? ''
    // a defect found at an acceptance has no grade: there `dangerRange` says whether it has been submitted
    const isGraded = row.danger_sources !== '1'
    const gradeStr = isGraded ? grades.find(({ value }) => value === row.dangerRange)?.label : undefined
    const filePath = (await dangerFiles.one({ record_id: row.id, type: '1' }))?.filepath
    return {
      recordRemarks: row.recordFinishRemarks,
      ...row,
      towerName,
      sdssStr,
      sbbjStr,
      fxlxStr,
      fxbxStr,
      gradeStr,
      filePath,
    }
  }
  return Promise.all(rows.map(describe))
}

/** The user's problems that the phone still holds, in the order in which they were recorded. */
export const keptDangers = async () => described(await dangerRecords.all({ account: account() }))
export const keptDangersAt = async (towerId: string) => described(await dangersAt(towerId))
export const keptDsDangers = async () => described(await dsDangerRecords.all({ current: context.user.id }))
