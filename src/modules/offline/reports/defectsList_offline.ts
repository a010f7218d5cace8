import { ref } from 'vue'
import { goto } from '@/core/screens'
import { type KeptDanger, keptDangers, keptDsDangers } from '@/domain/offlineReport/keptDangers'
import { openOfflineReport } from './openReport'
import { listScreen } from '@/kit/list'

const empty = '手机上没有待上传的风险'

/** The problems that the user has recorded without signal, and the way to record another. */
export function defectsList_offlineCtrl() {
  const others = ref(false)
  return listScreen<KeptDanger>({
    title: '离线风险记录',
    async pages() {
      others.value = (await keptDsDangers()).length > 0
      return keptDangers()
    },
    empty,
    corner: () => (others.value ? { label: '其他记录', run: () => goto('defectsList_offline2') } : undefined),
    buttons: () => [{ label: '风险上报', look: 'main', run: () => openOfflineReport() }],
  })
}

export const defectsList_offline2Ctrl = () =>
  listScreen<KeptDanger>({
    title: '其他离线风险记录',
    pages: () => keptDsDangers(),
    empty,
  })
