import { ref } from 'vue'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load'
import { type StoredFile } from '@/kit/record/storedFiles'
import { storedVoices } from '@/kit/record/storedVoices'
import type { TrackingRecord } from '@/domain/review/tracking'

/** One tracking record with its photos and voice notes. */
export function tailDetailCtrl({ item }: { item: TrackingRecord }) {
  const tailPicList = ref<StoredFile[]>([])
  const voices = storedVoices()
  const pulled = ref(false)

  const loading = loadOnce(async () => {
    try {
      const request = { method: 'post', url: '/danger/getTailOPfielList', params: { id: item.id } } as const
      const answer = await http<{ tailPicList?: StoredFile[]; tailAudioList?: StoredFile[] }>(request)
      if (!ok(answer, '0')) return
      tailPicList.value = asList(answer.t?.tailPicList)
      voices.showFiles(asList(answer.t?.tailAudioList))
    } finally {
      pulled.value = false
    }
  })
  return { tailPicList, voices, loading, pulled }
}
