/*
 * Supplies the tab strip of the managers' boards: a tap marks its tab and runs what belongs to it,
 * and the mark returns to 'data' when the board is shown again.
 */
import { ref } from 'vue'
import { gotoPositon, gotoPositon_shenji } from '@/domain/towers/navigation'
import { goto, onShown, useShown } from '@/core/screens'
import type { Strip, StripTab } from '@/kit/screen/strip'

/** The tabs of the managers' boards; `province` is false on the city's. */
export function menuProvinceBottomCtrl(province = true): Strip {
  const selected = ref('data')
  const tabs: StripTab[] = [
    { key: 'data', label: '数据', icon: 'chart-trending-o' },
    { key: 'position', label: '位置', icon: 'location-o' },
    { key: 'person', label: '我的', icon: 'contact-o' },
    { key: 'more', label: '更多', icon: 'apps-o' },
  ]
  // 'data' has no entry here, so a tap on it opens nothing.
  const open: Record<string, () => unknown> = {
    position: () => (province ? gotoPositon_shenji() : gotoPositon()),
    person: () => goto('personalCenter'),
    more: () => goto('indexForMore'),
  }
  const shown = useShown()
  function selectBoard() {
    selected.value = 'data'
  }
  onShown(selectBoard)

  async function releaseMenu(key: string) {
    selected.value = key
    // The opening is awaited so that `shown` is read after it. When it fails with the board still
    // in view, the mark goes back as well.
    try {
      await open[key]?.()
    } finally {
      // no screen was opened over the board
      if (shown.value) selectBoard()
    }
  }
  return {
    tabs,
    get selected() {
      return selected.value
    },
    tap: releaseMenu,
  }
}
