import { Tabs as LibraryTabs } from 'vant'

/** The library's titles each name a panel of their own, but here they say what the rest of the screen shows. */
function nameNoPanel(this: { $el: HTMLElement }) {
  for (const title of this.$el.querySelectorAll('[role=tab]')) title.removeAttribute('aria-controls')
}
export const Tabs = { ...LibraryTabs, mounted: nameNoPanel, updated: nameNoPanel } as typeof LibraryTabs
