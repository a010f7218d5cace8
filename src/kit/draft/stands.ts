import type { ObjectDirective } from 'vue'
import { showToastTop } from '@/core/feedback'

/** What is only read, such as a photo that opens large, a tab, or a part that unfolds. */
const reads = '[data-reads], [role=tab], [aria-expanded]'
const standing = new WeakSet<HTMLElement>()
function hold(this: HTMLElement, event: Event) {
  if (!standing.has(this) || (event.target as Element).closest(reads)) return
  event.stopPropagation()
  // a keyboard may reach a field without a touch
  if (event.type === 'focusin') return (event.target as HTMLElement).blur()
  // a touch may still scroll the page
  if (event.type !== 'touchstart') event.preventDefault()
  if (event.type === 'click' && (event.target as Element).closest('button, input, textarea, .van-cell'))
    showToastTop('确认是否已提交后才能修改')
}
function update(element: HTMLElement, stands: boolean) {
  if (!stands) return void standing.delete(element)
  standing.add(element)
  const active = document.activeElement
  if (active instanceof HTMLElement && element.contains(active)) active.blur()
}
/**
 * While its value is true, what lies in the element can be read and scrolled, but not changed: nobody knows whether that
 * record has arrived.
 */
export const vStands: ObjectDirective<HTMLElement, boolean> = {
  mounted(element, { value }) {
    const events = ['focusin', 'click', 'mousedown', 'pointerdown', 'touchstart', 'beforeinput']
    for (const event of events)
      element.addEventListener(event, hold, { capture: true, passive: event === 'touchstart' })
    update(element, value)
  },
  updated: (element, { value, oldValue }) => void (value === oldValue || update(element, value)),
}
