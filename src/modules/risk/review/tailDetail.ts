import { onScopeDispose, ref } from 'vue'
import { context } from '@/core/context'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load/loadOnce'
import { type StoredFile } from '@/kit/record/storedFiles'
import { storedVoices } from '@/kit/record/storedVoices'
import type { TrackingRecord } from '@/domain/review/tracking'

/** One tracking record with its photos and voice notes. */
export function tailDetailCtrl({ item }: { item: TrackingRecord }) {
  const tailPicList = ref<StoredFile[]>([])
  const voices = storedVoices()
  const pulled = ref(false)
  context.tailId = item.recordId
  // who leaves by another way than back must not find this record in place of the next he opens
  onScopeDispose(() => {
    if (context.tailId === item.recordId) context.tailId = undefined
  })

  const loading = loadOnce(async () => {
    try {
      const what = { method: 'post', url: '/danger/getTailOPfielList', params: { id: item.id } } as const
      const answer = await http<{ tailPicList?: StoredFile[]; tailAudioList?: StoredFile[] }>(what)
      if (!ok(answer, '0')) return
      tailPicList.value = asList(answer.t?.tailPicList)
      voices.showFiles(asList(answer.t?.tailAudioList))
    } finally {
      pulled.value = false
    }
  })
  return { tailPicList, voices, loading, pulled }
}
