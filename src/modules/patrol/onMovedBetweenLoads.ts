import { watch } from 'vue'
import { onMoved, type Position } from '@/core/position'
import { useShown } from '@/core/screens'

/**
 * For a list that is loaded anew as the user walks: gives `lookAt` the positions that the phone reports. They may come
 * each second, and no load would end if each began a new one. So a position that comes while the list is loading waits
 * for the end of the load, and only the latest of them counts.
 */
export function onMovedBetweenLoads(list: { loading: boolean }, lookAt: (reported: Position) => void) {
  const shown = useShown()
  let reportedMeanwhile: Position | undefined
  onMoved(reported => {
    if (list.loading) reportedMeanwhile = reported
    else lookAt(reported)
  })
  watch(
    () => list.loading,
    loading => {
      if (loading || !reportedMeanwhile) return
      const reported = reportedMeanwhile
      reportedMeanwhile = undefined
      if (shown.value) lookAt(reported)
    },
  )
}
