/**
 * On many phones the keyboard lies over the page and hides its lower half. The screens and their buttons then end above
 * it, and the field that is typed into comes into sight. Where little is left, as on a phone held sideways, the title
 * makes room too.
 */
export function stayAboveKeyboard(view = window.visualViewport) {
  /** The greatest height seen with each width: that without the keyboard. */
  const wholes = new Map([[innerWidth, innerHeight]])
  view?.addEventListener('resize', () => {
    // zooming in with two fingers makes the visible part smaller too
    const isPinched = view.scale > 1
    const covered = isPinched ? 0 : Math.max(0, innerHeight - view.height)
    const { style, classList } = document.documentElement
    const zoom = Number(style.getPropertyValue('--zoom')) || 1
    style.setProperty('--keyboard', `${Math.round(covered / zoom)}px`)
    const left = innerHeight - covered
    const whole = Math.max(left, wholes.get(innerWidth) ?? 0)
    wholes.set(innerWidth, whole)
    const field = document.activeElement
    // a page that has become small beside another app keeps its title, with the way back
    const isTyping = !!field?.matches('input, textarea')
    classList.toggle('cramped', isTyping && left < whole * 0.75 && left / zoom < 300)
    if (isTyping) field!.scrollIntoView({ block: 'nearest' })
  })
}
