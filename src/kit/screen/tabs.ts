import { Tabs as LibraryTabs } from 'vant'

/** The library tells screen readers that each title has a panel of its own. Here one list serves all titles. */
function nameNoPanel(this: { $el: HTMLElement }) {
  for (const title of this.$el.querySelectorAll('[role=tab]')) title.removeAttribute('aria-controls')
}
export const Tabs = { ...LibraryTabs, mounted: nameNoPanel, updated: nameNoPanel } as typeof LibraryTabs
