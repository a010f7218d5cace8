import { watch } from 'vue'
import { onMoved, type Position } from '@/core/position'
import { useShown } from '@/core/screens'

/**
 * For a list that is loaded anew where the user has walked to. The phone may report a position each second: one that
 * comes while the list is loading waits, or no load would ever end. Of several only the latest counts.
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
