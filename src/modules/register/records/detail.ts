import { reactive } from 'vue'
import { isProvincial } from '@/core/context'
import { asList } from '@/core/locals'
import { towerText } from '@/domain/towers/records'
import { loadOnce } from '@/kit/load'
import type { Fact } from '@/kit/record/Facts.vue'
import { storedVoices } from '@/kit/record/storedVoices'
import { sources } from '../assumed'
import { levelsOf, nameKey } from '../levels'
import { names, recordDetail, type Register, type RegisterRecord, type RegisterRow, type What } from '../requests'
import { gradeLook, showContent } from '../rows'

export interface DetailParams extends Register {
  /** The record that is shown. Only its `id` is read, and for a review its `task`. */
  item: Pick<RegisterRow, 'id' | 'task'>
  /** Only the province has such records: in other deployments nothing is asked for. */
  provincialOnly?: boolean
}
const wayName = (code?: string) =>
  String(code) === '4' ? '检修' : sources.find(({ value }) => value === String(code))?.label

/** What is seen at once, and what is folded away. */
function factsOf(what: What, record: RegisterRecord): { first: Fact[]; more: Fact[] } {
  return {
    first: [
      ['线路杆塔', towerText(record)],
      ['隐患简题', record.hazardJaneTopic],
      [`${names[what]}等级`, gradeLook(what, record)],
      [what === 'defect' ? '缺陷内容' : '隐患描述', showContent(what, record)],
      ['审核意见', record.reviewComment],
    ],
    more: [
      ...levelsOf[what].map((level): Fact => [level.label, record[nameKey(level)]]),
      ['档距', record.defectSpan ?? record.hazardSpan],
      ['发现方式', wayName(record.foundWay)],
      ['隐患来源', wayName(record.hazardSources)],
      ['发现人', record.foundUserName],
      ['发现时间', record.foundDateStr],
    ],
  }
}

/** One defect or hazard, with its photos and voice notes. */
export function detailCtrl(params: DetailParams) {
  const { what, item, provincialOnly } = params
  const state = reactive({ record: undefined as RegisterRecord | undefined, folded: true })
  const voices = storedVoices()
  /** Reads the record and shows it; where the server refuses, what is shown stays. */
  async function load() {
    const record = await recordDetail(params, item.id)
    if (!record) return false
    state.record = record
    voices.showFiles(asList(record.whAudioRecorderList))
    return true
  }
  const loading = loadOnce(async () => (!provincialOnly || isProvincial()) && load())
  return {
    state,
    loading,
    load,
    voices,
    facts: () => factsOf(what, state.record!),
    pictures: () =>
      asList(state.record?.[what === 'defect' ? 'fxsbList' : 'sbFileList']).map(photo => ({
        filepath: photo.filePath,
      })),
  }
}
export type Detail = ReturnType<typeof detailCtrl>
