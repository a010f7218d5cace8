import { patrolModel } from '@/domain/menus/patrolMenu'
import { rememberedTabs } from '@/domain/menus/strip'

declare module '@/core/context' {
  interface Context {
    /** The tab of the warnings that is open. */
    xunshiurl_yj?: string
  }
}

export type WarningTab = 'zhouqi' | 'teshu'

/**
 * A periodic patrol is overdue by its task where the patrol model works with tasks, and else by its tower's cycle. The
 * menus open both lists under every model, so each list says which tab is its `own`.
 */
export function menuOfBottom_yjCtrl(own: WarningTab) {
  const model = patrolModel()
  const periodic = model && (model.zhouqiByTask ? 'wodeyuqi' : 'richangyujing')
  return rememberedTabs(
    [
      { key: 'zhouqi', label: '周期巡视', icon: 'clock-o', url: periodic, item: 'zhouqi' },
      { key: 'teshu', label: '特殊巡视', icon: 'star-o', url: 'wodeyuqi_teshu', item: 'teshu' },
    ],
    'xunshiurl_yj',
    'tiaozhanPage_yj',
    own,
  )
}
