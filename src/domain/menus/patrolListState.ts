import { locals } from '@/core/locals'
import { screen } from '@/core/screens'
import { patrolTabs } from './patrolMenu'

/** The patrol of the tab tapped last, where that leads to this list; else the periodic or the special one. */
function patrolFromMenu(list: string): string {
  const tabs = patrolTabs().filter(({ url }) => url === list)
  const { type } = locals.getObject('tiaozhanPage')
  return [type, 'zhouqi', 'teshu'].find(key => tabs.some(tab => tab.key === key)) ?? 'zhouqi'
}

/** The row of a `screens.ts` for a patrol list. A menu opens it without an `item`, which is then found in that moment. */
export const patrolListState = <Load extends () => any>(list: string, load: Load) =>
  screen(load, {
    get item() {
      return patrolFromMenu(list)
    },
  })
