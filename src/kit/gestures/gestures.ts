import { type Directive, shallowRef } from 'vue'

/**
 * What a finger does beside tapping:
 *
 *     <img v-hold-action="() => remove(photo)" />
 *     <div v-touch-move-action="() => choose(touchEle)" /> // `touchEle` is the element under the finger
 */

type Action = (event: Event) => unknown
/** A directive whose value is what to run; it may be another function after each rendering. */
function gesture(listen: (element: HTMLElement, run: Action) => void): Directive<HTMLElement, Action> {
  const actions = new WeakMap<HTMLElement, Action>()
  return {
    mounted(element, { value }) {
      actions.set(element, value)
      listen(element, event => actions.get(element)!(event))
    },
    updated: (element, { value }) => void actions.set(element, value),
  }
}

/** Runs when a finger or the mouse has stayed down for half a second, with the event of its going down. */
export const vHoldAction = gesture((element, run) => {
  let timer: ReturnType<typeof setTimeout> | undefined
  let down = { x: 0, y: 0 }
  let held = false
  const stop = () => clearTimeout(timer)
  element.addEventListener('pointerdown', event => {
    stop()
    held = false
    down = { x: event.clientX, y: event.clientY }
    timer = setTimeout(() => {
      held = true
      // offered to pages that would rather listen; none does yet
      element.dispatchEvent(new CustomEvent('onhold'))
      run(event)
    }, 500)
  })
  element.addEventListener('pointermove', event => {
    // a resting finger trembles
    if (Math.hypot(event.clientX - down.x, event.clientY - down.y) > 10) stop()
  })
  element.addEventListener('pointerup', stop)
  element.addEventListener('pointercancel', stop)
  // the browser's own menu would take the finger away
  element.addEventListener('contextmenu', event => event.preventDefault())
  // the click that ends a long press is no tap
  const endHold = (event: Event) => {
    if (held) event.stopImmediatePropagation()
  }
  element.addEventListener('click', endHold, { capture: true })
})

/** The page element under the finger that slides over an element with `v-touch-move-action`. */
export const touchEle = shallowRef<Element | null>(null)
/** Runs on every move of a finger that went down on the element; the page does not scroll meanwhile. */
export const vTouchMoveAction = gesture((element, run) => {
  const move = (event: TouchEvent) => {
    const { clientX, clientY } = event.touches[0]
    touchEle.value = document.elementFromPoint(clientX, clientY)
    run(event)
  }
  const end = (event: TouchEvent) => {
    event.preventDefault()
    element.removeEventListener('touchmove', move)
    element.removeEventListener('touchend', end)
  }
  element.addEventListener('touchstart', event => {
    event.preventDefault()
    element.addEventListener('touchmove', move)
    element.addEventListener('touchend', end)
  })
})
