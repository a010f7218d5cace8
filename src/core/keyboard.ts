/**
 * On many phones the keyboard lies over the page and hides its lower half. The screens and their buttons then end above
 * it, and the field that is typed into comes into sight.
 */
export function stayAboveKeyboard(view = window.visualViewport) {
  view?.addEventListener('resize', () => {
    // a page that is drawn larger shows less of itself too
    const covered = view.scale > 1 ? 0 : Math.max(0, innerHeight - view.height)
    const { style } = document.documentElement
    const zoom = Number(style.getPropertyValue('--zoom')) || 1
    style.setProperty('--keyboard', `${Math.round(covered / zoom)}px`)
    const field = document.activeElement
    if (field?.matches('input, textarea')) field.scrollIntoView({ block: 'nearest' })
  })
}
