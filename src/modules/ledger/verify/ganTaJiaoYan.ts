import { computed, ref, shallowRef } from 'vue'
import { context } from '@/core/context'
import { choose } from '@/core/feedback'
import { getPosition } from '@/core/position'
import { onShown } from '@/core/screens'
import { noteSurprise } from '@/core/strayTaps'
import { nameOfTower, type Tower } from '@/domain/towers/records'
import { loadOnce } from '@/kit/load'
import { jiaoyan, onWalkedOn, signTowers } from './signTowers'

declare module '@/core/context' {
  interface Context {
    /** Metres around the user that count as near; 0 for all. It is only kept: no list depends on it. */
    towerDistance?: number
  }
}
const ranges = [5, 10, 15, 20]

/** The towers near the user, to pick the one that is verified. */
export function ganTaJiaoYanCtrl() {
  const text = ref('')
  const towers = shallowRef<Tower[]>([])
  async function loadData() {
    const { lontitude, latitude } = await getPosition()
    towers.value = await signTowers(lontitude, latitude)
  }
  const loading = loadOnce(loadData)
  // after one tower the user walks on to the next: other towers are near him then
  onShown(() => void loading.again())
  // the rows change without a tap: taps are dropped for a moment, as they were meant for the towers before
  onWalkedOn(() => loading.again().then(noteSurprise))
  return {
    text,
    found: computed(() => towers.value.filter(tower => nameOfTower(tower).includes(text.value.trim()))),
    loading,
    jiaoyan,
    async showSetting() {
      const index = await choose('', [...ranges.map(km => ({ text: `${km}公里以内` })), { text: '全部' }])
      if (index !== undefined) context.towerDistance = (ranges[index] ?? 0) * 1000
    },
  }
}
