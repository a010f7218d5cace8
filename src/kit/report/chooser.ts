import { shallowReactive } from 'vue'
import type { DictItem } from '@/core/dicts'
import { loading, pick } from '@/core/feedback'

/**
 * One choice from a sheet. In a report its button stands over the figures, and a choice loads:
 *
 *     const grade = chooser({ label: '电压等级', offers: () => dictItems('VOLTAGE_GRADE') })
 *     views: [{ choosers: [grade], load: () => figures(grade.chosen?.value) }]
 */

interface Options {
  /** What its button says while nothing is chosen. */
  label: string
  /** Over the sheet, when not the label. */
  title?: string
  /** Asked at each tap. If it returns nothing, no sheet opens. */
  offers: () => Promise<readonly DictItem[] | undefined>
  chosen?: DictItem
  /** The choice that is in force counts for nothing when it is tapped again; "全部" always counts. */
  onlyChanges?: boolean
}
export function chooser({ label, title = label, offers, chosen, onlyChanges }: Options) {
  const made = shallowReactive({
    label,
    chosen,
    /** Returns whether the user has made a choice that counts; see `onlyChanges`. */
    async choose() {
      const items = await loading(offers)
      const item = items && (await pick(title, items, offer => offer.label))
      if (!item) return false
      const isInForce = !!item.value && item.value === made.chosen?.value
      if (onlyChanges && isInForce) return false
      made.chosen = item
      return true
    },
  })
  return made
}
export type Chooser = ReturnType<typeof chooser>
