import { ref } from 'vue'
import type { Params } from '@/core/http'
import { asList } from '@/core/locals'
import { loadOnce, unrefused } from '@/kit/load'
import type { StoredFile } from '@/kit/record/storedFiles'

type Pictures = Partial<Record<'sbPicList' | 'gzPicList' | 'clPicList' | 'tailPicList', StoredFile[]>>
export interface ImageParams {
  /** All pictures of a record by its id, or those of one kind. */
  item: string | { id: string; type?: string; appName?: string }
}

/** The pictures of a danger record: all in their groups, or the one group that the caller means. */
export function imageDetailCtrl({ item }: ImageParams) {
  const groups = ref<{ title?: string; pictures: StoredFile[] }[]>([])
  const ask = <T>(url: string, params: Params) => unrefused<T>({ method: 'get', url, params })
  const loading = loadOnce(async () => {
    if (typeof item === 'object') {
      const { id, type } = item
      groups.value = [{ pictures: asList(await ask<StoredFile[]>('/dangerUpgrades/imageDetailList', { id, type })) }]
      return
    }
    const pictures = (await ask<Pictures>('/dangerUpgrades/imageAllDetailList', { id: item })) ?? {}
    groups.value = [
      { title: '上报图片', pictures: asList(pictures.sbPicList) },
      { title: '跟踪图片', pictures: asList(pictures.gzPicList) },
      { title: '处理图片', pictures: asList(pictures.clPicList) },
    ]
  })
  return { title: typeof item === 'object' ? (item.appName ?? '图片') : '全部图片', groups, loading }
}
