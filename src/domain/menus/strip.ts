import { inject, ref } from 'vue'
import { context, type Context } from '@/core/context'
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
  /** Opened without its `item` the screen shows something else: a tap on its own tab then opens it anew. */
  needsItem?: boolean
  /** For a screen that has to ask for something before it opens. */
  open?: () => Promise<unknown>
  /** A number at its corner; none and 0 show nothing. */
  count?: number | string
}

/** The screen this code was created in. */
function ownScreen() {
  const life = inject(lifeKey, undefined)
  return stack.find(open => open.life === life)
}

/**
 * Tabs that lead from one list of a group to the next and remember the last one: for the run in a member of the
 * context, for longer under a local key. `ownKey` names the screen's own tab where a menu opens it while no tab does.
 */
export function rememberedTabs(
  tabs: StripTab[],
  member: keyof Context,
  lastKey: `tiaozhanPage${string}`,
  ownKey?: string,
) {
  const here = ownScreen()
  const at = tabs.filter(tab => (ownKey ? tab.key === ownKey : here && tab.url === here.name))
  // a list opened from elsewhere shows its own tab, whatever was opened last
  const own = at.find(tab => tab.item === here?.params.item) ?? at[0]
  const remembered = locals.getObject(lastKey).type ?? (context[member] as string | undefined)
  const selected = ref(own?.key ?? remembered ?? '')
  const keep = () => Object.assign(context, { [member]: selected.value || undefined })
  keep()
  onShown(keep)

  async function tiaozhuan(key: string) {
    const tab = tabs.find(one => one.key === key)
    const shown = key === selected.value && !(tab?.needsItem && here && here.params.item !== tab.item)
    if (shown || !tab?.url) return
    selected.value = key
    keep()
    locals.setObject(lastKey, { type: key, url: tab.url, param: tab.item })
    if (!tab.open) return switchToNamed(tab.url, { item: tab.item })
    try {
      await tab.open()
    } finally {
      // nothing was opened: the tab can be tapped again
      if (here && stack.at(-1) === here) {
        selected.value = own?.key ?? ''
        keep()
      }
    }
  }
  /** False on a page that none of the tabs leads to: the strip would mark another one's. */
  const leadsHere = !here || at.some(tab => tab.item === (here.params.item ?? tab.item))
  return { tabs, selected, tiaozhuan, leadsHere }
}
