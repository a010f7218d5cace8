import { patrolModel } from '@/domain/menus/patrolMenu'
import { rememberedTabs } from '@/kit/screen/strip'

export type WarningTab = 'zhouqi' | 'teshu'

/**
 * The tabs at the foot of the warnings. Where periodic patrols run by task, the first tab lists overdue tasks,
 * otherwise towers that are due. Menus can open the other of these lists too. `ownTab` is the tab that a list marks.
 */
export function menuOfBottom_yjCtrl(ownTab: WarningTab) {
  const model = patrolModel()
  const periodic = model && (model.zhouqiByTask ? 'wodeyuqi' : 'richangyujing')
  return rememberedTabs(
    [
      { key: 'zhouqi', label: '周期巡视', icon: 'clock-o', url: periodic, item: 'zhouqi' },
      { key: 'teshu', label: '特殊巡视', icon: 'star-o', url: 'wodeyuqi_teshu', item: 'teshu' },
    ],
    'xunshiurl_yj',
    'tiaozhanPage_yj',
    ownTab,
  )
}
