import { reactive } from 'vue'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load'
import type { StoredFile } from '@/kit/record/storedFiles'
import { storedVoices } from '@/kit/record/storedVoices'
import { type DossierFile, type FlowRecord, get, isSafetyNotice } from './requests'

interface Shown {
  facts: [label: string, value: string | undefined][]
  pics: StoredFile[]
  voices?: StoredFile[]
}
/** A flow record or a dossier file of a case, only shown. */
function filedRecord(title: string, load: () => Promise<Shown | undefined>) {
  const shown = reactive<Shown>({ facts: [], pics: [] })
  const voices = storedVoices()
  const loading = loadOnce(async () => {
    const record = await load()
    if (!record) return false
    Object.assign(shown, record)
    voices.showFiles(record.voices)
  })
  return { title, shown, voices, loading }
}
export type FiledRecord = ReturnType<typeof filedRecord>

/** Says whether the other party has accepted a safety notice (`companyName`), or `otherwise` if that is not known. */
function acceptName({ typeName, companyName }: FlowRecord | DossierFile, otherwise: string) {
  if (isSafetyNotice(typeName)) return { 0: '未接收', 1: '已接收' }[String(companyName)] ?? otherwise
}

export const flowDetailCtrl = ({ id }: { id: string }) =>
  filedRecord('处理详情', async () => {
    const { t } = await get<{ item?: FlowRecord; pics?: StoredFile[] }>('/olvuHiddenDangerYJ/getDangerFlow', { id })
    if (!t) return
    const item = t.item ?? { id }
    return {
      facts: [
        ['记录类型', item.typeName],
        ['接收状态', acceptName(item, '未知')],
        ['处理人', item.opuserName],
        ['处理时间', item.optime],
        ['描述', item.opconten],
      ],
      pics: asList(t.pics),
    }
  })

const filesIn = (paths = '') =>
  paths
    .split(',')
    .filter(Boolean)
    .map(filepath => ({ filepath }))
export const aqgzsDetailsCtrl = ({ id }: { id: string }) =>
  filedRecord('档案详情', async () => {
    const { t: item } = await get<DossierFile>('/olvuHiddenDangerYJ/getDangerRecordFile', { id })
    if (!item) return
    return {
      facts: [
        ['档案类型', item.typeName],
        ['接收状态', acceptName(item, '未接收')],
        ['上传人', item.empName],
        ['上传时间', item.createDate],
        ['描述', item.describe],
      ],
      pics: filesIn(item.filePath),
      voices: filesIn(item.voicePath),
    }
  })
