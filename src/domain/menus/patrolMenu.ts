import { locals, setting } from '@/core/locals'
import { rememberedTabs, type StripTab } from '@/kit/screen/strip'

declare module '@/core/context' {
  interface Context {
    /** The tab of the patrol lists that is open. */
    xunshiurl?: string
  }
}

/**
 * The patrol model says for periodic and for supervision patrols whether towers are dispatched as tasks or simply found
 * near the user: 1 both without tasks, 2 supervision by task, 3 periodic by task, 4 both by task.
 */
export function patrolModel() {
  const model = String(setting('XUNSHI_MODEL_ALL'))
  if (!/^[1-4]$/.test(model)) return
  return { zhouqiByTask: model === '3' || model === '4', jianchaByTask: model === '2' || model === '4' }
}

function patrolTabs(): StripTab[] {
  const model = patrolModel()
  const list = (byTask?: boolean) => model && (byTask ? 'qianDaoTaskList' : 'riChangXunShi')
  return [
    { key: 'zhouqi', label: '周期巡视', icon: 'clock-o', url: list(model?.zhouqiByTask), item: 'zhouqi' },
    { key: 'teshu', label: '特殊巡视', icon: 'star-o', url: 'qianDaoTaskList', item: 'teshu' },
    { key: 'jiancha', label: '监察巡视', icon: 'eye-o', url: list(model?.jianchaByTask), item: 'jiancha' },
    { key: 'xunshijilu', label: '巡视记录', icon: 'records-o', url: 'olvuJobOpCompleted', item: 'xunshijilu' },
  ]
}
/**
 * The patrol that the list of tasks shows when a menu has opened it: that of the tab that was tapped last. If this tab
 * does not lead to the list of tasks, it is that of the first tab that does.
 */
export function patrolFromMenu() {
  const tabs = patrolTabs().filter(({ url }) => url === 'qianDaoTaskList')
  const { type } = locals.getObject('tiaozhanPage')
  return ([type, 'zhouqi'].find(key => tabs.some(tab => tab.key === key)) ?? 'teshu') as 'zhouqi' | 'teshu' | 'jiancha'
}
/** Switches between the patrol lists; nothing on a screen that none of the tabs leads to. */
export function menuOfBottomCtrl() {
  const strip = rememberedTabs(patrolTabs(), 'xunshiurl', 'tiaozhanPage')
  return strip.leadsHere && strip
}
