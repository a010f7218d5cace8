import { inject, ref } from 'vue'
import { remembered } from '@/core/context'
import { locals } from '@/core/locals'
import { lifeKey, onShown, stack, type StateName, switchToNamed } from '@/core/screens'

declare module '@/core/locals' {
  interface Stored {
    /** The tab opened last, for each group of lists. */
    [key: `tiaozhanPage${string}`]: { type: string; url: string; param?: string }
  }
}

/** A tab at the foot of a screen. */
export interface StripTab {
  key: string
  label: string
  /** Name of an icon of the component library. */
  icon: string
  /** The screen it opens, with its parameter `item`; a tab without one opens nothing. */
  url?: StateName
  item?: string
  /** The screen may be open without the `item`, and shows something else then: the selected tab can still be tapped. */
  needsItem?: boolean
  /** For a screen that has to ask for something before it opens. */
  open?: () => Promise<unknown>
  /** A number at its corner; none and 0 show nothing. It is red for work that waits, blue for what is only `unread`. */
  count?: number | string
  unread?: boolean
}

/** The tabs at the foot of a screen: `<Screen :strip>`, or `strip` in the table of a list or a report. */
export interface Strip {
  readonly tabs: readonly StripTab[]
  readonly selected?: string
  tap(key: string): unknown
}

/** The screen in whose setup this is called. */
function ownScreen() {
  const life = inject(lifeKey, undefined)
  return stack.find(open => open.life === life)
}

/**
 * Tabs that lead from one list of a group to the next. The tab that was tapped last is remembered: in `member` of the
 * context until the client closes, under `lastKey` for longer. Where menus also open lists that have no tab, the screen
 * names in `ownKey` the tab that it marks.
 */
export function rememberedTabs(tabs: StripTab[], member: string, lastKey: `tiaozhanPage${string}`, ownKey?: string) {
  const screen = ownScreen()
  const tabsOfScreen = tabs.filter(tab => (ownKey ? tab.key === ownKey : screen && tab.url === screen.name))
  // a list that was opened from elsewhere shows its own tab, whichever was tapped last
  const ownTab = tabsOfScreen.find(tab => tab.item === screen?.params.item) ?? tabsOfScreen[0]
  const lastTapped = locals.getObject(lastKey).type ?? (remembered[member] as string | undefined)
  const selected = ref(ownTab?.key ?? lastTapped ?? '')
  const remember = () => void (remembered[member] = selected.value || undefined)
  remember()
  onShown(remember)

  async function tiaozhuan(key: string) {
    const tab = tabs.find(({ key: tabKey }) => tabKey === key)
    if (!tab?.url) return
    const lacksItem = tab.needsItem && screen && screen.params.item !== tab.item
    if (key === selected.value && !lacksItem) return
    selected.value = key
    remember()
    locals.setObject(lastKey, { type: key, url: tab.url, param: tab.item })
    if (!tab.open) return switchToNamed(tab.url, { item: tab.item })
    try {
      await tab.open()
    } finally {
      // no screen was opened: the tab can be tapped again
      if (screen && stack.at(-1) === screen) {
        selected.value = ownTab?.key ?? ''
        remember()
      }
    }
  }
  /**
   * False on a screen that none of the tabs leads to: the strip would mark a tab that is not this screen's. A screen
   * that was opened without an `item` belongs to any tab of its name.
   */
  const leadsHere = !screen || tabsOfScreen.some(tab => tab.item === (screen.params.item ?? tab.item))
  return {
    tabs,
    get selected() {
      return selected.value
    },
    tap: tiaozhuan,
    leadsHere,
  }
}
