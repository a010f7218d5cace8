import { ref } from 'vue'
import { context } from '@/core/context'
import { saveSetting, setting } from '@/core/locals'
import { patrolModel } from '@/domain/menus/patrolMenu'
import { get } from '../requests'

/** 1 periodic, 2 special, 3 supervision, 4 what the user has published. */
export type TaskKind = 1 | 2 | 3 | 4
declare module '@/core/context' {
  interface Context {
    /** The kind on which the dispatch home opens again. */
    xunshiType?: TaskKind
  }
}
declare module '@/core/locals' {
  interface Settings {
    /** 1 for a member of the supervision staff; asked once for a login. */
    jiancha_setting: 0 | 1
    xunshiType_renwu: TaskKind
  }
}

/**
 * Where tasks are dispatched (`renwu xiada`). The deployment's patrol model says whether there are tasks for periodic
 * and for supervision patrols; for special ones there always are.
 */
export function renwuxiadaIndexCtrl() {
  const model = String(setting('XUNSHI_MODEL_ALL'))
  const { zhouqiByTask, jianchaByTask } = patrolModel() ?? {}
  // with model 1 neither periodic nor supervision patrols have tasks, with 2 the periodic ones have none
  const onlySpecial = model === '1'
  const tabs: { kind: TaskKind; label: string; offered?: boolean }[] = [
    { kind: 1, label: '周期', offered: zhouqiByTask },
    { kind: 2, label: '特殊', offered: true },
    { kind: 3, label: '监察', offered: jianchaByTask },
    { kind: 4, label: '我的发布', offered: true },
  ]
  const first = onlySpecial || model === '2' ? 2 : 1
  const kind = ref(onlySpecial ? first : (context.xunshiType ?? first))
  context.xunshiType = kind.value

  const isjiancha = ref(setting('jiancha_setting') === 1)
  async function askWhetherStaff() {
    isjiancha.value = (await get('/task/checkIsJianchaRenYuan', { id: context.user.id })) === 'Y'
    saveSetting('jiancha_setting', isjiancha.value ? 1 : 0)
  }
  if (setting('jiancha_setting') === undefined) void askWhetherStaff()

  return {
    title: onlySpecial ? '特殊任务下达' : '',
    tabs: zhouqiByTask || jianchaByTask ? tabs.filter(tab => tab.offered) : [],
    kind,
    /** The user belongs to the supervision staff. */
    isjiancha,
    changeXunShiType(next: TaskKind) {
      if (next === kind.value) return
      saveSetting('xunshiType_renwu', next)
      context.xunshiType = next
      kind.value = next
    },
  }
}
