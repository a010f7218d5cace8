import { shallowRef } from 'vue'
import { attachmentPlace, fetchThenOpen, gotoBrower, localCopy } from '@/core/downloads'
import { choose, toast } from '@/core/feedback'
import { dictItems, type Items } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { eliminated } from '../assumed'
import type { RegisterRow } from '../requests'
import {
  type ControlRecord,
  filesIn,
  findHazardTourDetail,
  type TourDetail,
  type TourFile,
  visitsIn,
} from './tourDetail'

interface TourDocument {
  name: string
  address: string
}
export interface TourFiles {
  pictures: { filepath: string }[]
  documents: TourDocument[]
}
const labelOf = (items: Items | undefined, value: string) =>
  items?.find(item => String(item.value) === String(value))?.label ?? value

/** The visits of one hazard, the latest first, with its pictures and documents. */
export function hazardTourDetailCtrl({ item }: { item: RegisterRow }) {
  const detail = shallowRef<TourDetail>({})
  const measures = shallowRef<Items>()
  const loading = loadOnce(async () => {
    const answer = await findHazardTourDetail(item.id)
    if (!answer) return false
    detail.value = answer
    void dictItems('hazard_take_measures').then(items => (measures.value = items))
  })

  /** Only documents have a name. */
  function splitFiles(files: TourFile[]): TourFiles {
    const addressOf = ({ filePath }: TourFile) => (detail.value.currentUrl ?? '') + filePath.replaceAll('\\', '/')
    const isPicture = (file: TourFile) => !file.fileName
    return {
      pictures: files.filter(isPicture).map(file => ({ filepath: addressOf(file) })),
      documents: files
        .filter(file => !isPicture(file))
        .map(file => ({ name: file.fileName!, address: addressOf(file) })),
    }
  }
  const shown = (visit: ControlRecord) => ({
    time: visit.dealTime,
    files: splitFiles(filesIn(visit)),
    facts: [
      ['巡视人', visit.dealUserName],
      ['是否已消除', labelOf(eliminated, visit.isEliminate)],
      ['采取措施', labelOf(measures.value, visit.actualTaken)],
      ['处理情况', visit.dealDescribe],
      ['遗留问题', visit.legacy],
    ] as const,
  })
  return {
    loading,
    visits: () => visitsIn(detail.value).map(shown),
    /** The files of the hazard that belong to none of its visits. */
    ownFiles() {
      const ofVisits = visitsIn(detail.value).flatMap(filesIn)
      return splitFiles(filesIn(detail.value).filter(file => !ofVisits.includes(file)))
    },
  }
}

export async function gotoDetailFile({ name, address }: TourDocument) {
  const way = await choose('文件操作', [{ text: '预览' }, { text: '下载并打开' }], '取消')
  if (way === 0) return /\.(jpg|png)/.test(name) ? gotoBrower(address) : toast('该文件无法预览!', 'bottom')
  if (way !== 1) return
  const [, mime] = attachmentPlace({ type: '02', fileName: name })
  await fetchThenOpen(
    () => localCopy(address, 'vrea/Download/doc', name, path => toast(`成功下载到:${path}`, 'bottom', 3500)),
    mime,
    () => toast('打开失败!', 'bottom'),
  )
}
