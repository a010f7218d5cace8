import { alert, loading, showToastTop } from '@/core/feedback'
import { asList } from '@/core/locals'
import { type Field, repeated } from '@/kit/form'
import { photoGroup, type PhotoListOf } from '@/kit/photos'
import { pickOne } from '@/kit/pick/pickRows'
import { base64Str } from '@/plugins/camera'
import { type DayRecord, type Defect, type DefectRow, enterWork } from './record'
import { defectTowerList } from './requests'

const fields: Field<DefectRow>[] = [
  { key: 'towerNo', label: '杆塔号', readonly: true },
  { key: 'defectContent', label: '缺陷内容', readonly: true },
  { key: 'foundUserName', label: '发现人', readonly: true },
]

function rowOf(record: DayRecord, defect: Defect, plan: boolean): DefectRow {
  const { id: recordId, groupTaskId, lineId, lineName } = record
  const { id, towerNo, towerId, towerType, defectContent, defectClassName, defectLevels } = defect
  const { foundUser, foundUserName, foundDate, foundDateStr, recordType } = defect
  // the cloud wants the finder and the date in a planned row, and the date as a text in a row of today
  const found = plan ? { foundDate, foundUser } : { foundDate: null, foundDateStr, xqFileList: [] }
  const place = { lineId, lineName, recordId, groupTaskId, towerNo, towerId, towerType }
  return { ...found, ...place, id, defectContent, defectClassName, defectLevels, foundUserName, recordType }
}

/** The line's open defects that were eliminated today, with their pictures, and those that are planned. */
export function defectFields(record: () => DayRecord, photos: PhotoListOf) {
  const pictures = ({ id }: Pick<DefectRow, 'id'>) => photoGroup(photos, `defect ${id}`)

  async function add(plan: boolean) {
    const open = await loading(() => defectTowerList(record()))
    if (!open) return
    const taken = [...asList(record().defectRecordList), ...(plan ? asList(record().planDefectRecordList) : [])]
    const rows = open.filter(({ id }) => !taken.some(row => row.id === id))
    if (!rows.length) return showToastTop('当前暂无需要消除杆塔')
    const defect = await pickOne({
      title: '缺陷消除',
      placeholder: '输入杆塔号查找',
      rows,
      label: ({ towerNo }) => towerNo ?? '',
      note: ({ defectContent }) => defectContent,
    })
    if (!defect) return showToastTop('需要选择杆塔')
    const key = plan ? 'planDefectRecordList' : 'defectRecordList'
    enterWork(record(), { [key]: [...asList(record()[key]), rowOf(record(), defect, plan)] })
  }

  /**
   * The rows with their pictures, which travel inside the record and are read only now: a draft has no room for them.
   * Nothing when one cannot be read, which the user is told: a finished record takes no more pictures.
   */
  async function asSent() {
    const rows: DefectRow[] = []
    for (const row of asList(record().defectRecordList)) {
      const xqFileList = [...asList(row.xqFileList)]
      for (const { file } of pictures(row).photos) {
        const picture = await base64Str(file).catch(() => '')
        if (!picture) {
          void alert('消缺照片', `${row.towerNo ?? '缺陷'}的照片无法读取，请删除后重新拍摄!`)
          return undefined
        }
        xqFileList.push({ base64Image: `data:image/jpeg;base64,${picture}`, fileType: '2', picFile: file })
      }
      rows.push({ ...row, xqFileList })
    }
    return rows
  }

  return {
    today: repeated<DayRecord>({ key: 'defectRecordList', label: '消除缺陷', fields, add: () => add(false) }),
    plan: repeated<DayRecord>({ key: 'planDefectRecordList', label: '计划消缺', fields, add: () => add(true) }),
    pictures,
    asSent,
  }
}
