import { switchTo } from '@/core/screens'
import { patrolModel } from '@/domain/menus/patrolMenu'
import { rememberedTabs } from '@/kit/screen/strip'

/**
 * The tabs at the foot of the patrol statistics. Unless the patrol model says otherwise, patrols do not run by task.
 */
export function menuOfBottom_tjCtrl() {
  const { zhouqiByTask, jianchaByTask } = patrolModel() ?? {}
  return rememberedTabs(
    [
      {
        key: 'zhouqi',
        label: '周期巡视',
        icon: 'clock-o',
        url: zhouqiByTask ? 'monthReport' : 'dailyAnaylze',
        item: 'zhouqi',
      },
      {
        key: 'teshu',
        label: '特殊巡视',
        icon: 'star-o',
        url: 'monthReport_teshu',
        item: 'teshu',
        open: async () => switchTo('monthReport_teshu'),
      },
      {
        key: 'jiancha',
        label: '监察巡视',
        icon: 'eye-o',
        url: 'monthReport_jiancha',
        item: jianchaByTask ? 'task' : 'notask',
        needsItem: true,
      },
    ],
    'xunshiurl_tj',
    'tiaozhanPage_tj',
  )
}
