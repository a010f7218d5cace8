import { reactive } from 'vue'
import { confirm, loading, once, toast } from '@/core/feedback'
import { type Answer, withoutTelling } from '@/core/http'
import { withReason } from '@/core/refusals'
import { asList } from '@/core/locals'
import { goto, gotoDetail, onShown } from '@/core/screens'
import { isLost } from '@/core/upload'
import { loadOnce, orNothing } from '@/kit/load'
import { get, isPatrolled, isSpecial, isStopped, type PublishedTask, type TaskTower } from '../requests'
import { backToPublished, listedNow } from './published'

/** With `type` "2" the `towers` are channels. */
export type TaskDetails = { type?: string | number } & Pick<
  PublishedTask,
  'towers' | 'lineId' | 'lineName' | 'taskName' | 'canrurenNames' | 'selectedCanrurenIds'
>

/** One published task, and which of its towers have been patrolled. */
export function faBuDetailCtrl(item: PublishedTask) {
  const task = reactive(item)
  const state = loadOnce(async () => {
    const asked = get<TaskDetails>('/task/getTaskDetails', { id: task.id, lineId: task.lineId })
    const [details, listed] = await Promise.all([asked, listedNow(task)])
    const { type, canrurenNames, selectedCanrurenIds } = details
    // without towers it is still a task: the user may have deleted them in the daily control
    if (type === undefined && !details.lineId && !details.taskName) return false
    // an answer without participants means that there are none
    Object.assign(task, listed, { canrurenNames, selectedCanrurenIds })
    // where the answer lacks the line or the name, the task keeps those from its row in the list
    for (const member of ['lineId', 'lineName', 'taskName'] as const) task[member] = details[member] || task[member]
    const places = asList(details.towers).map(place => (isPatrolled(place) ? place : { ...place, opId: undefined }))
    // a task of channels may have been changed to one of towers since
    const isOfChannels = String(type) === '2'
    task.tongdaos = isOfChannels ? places : undefined
    task.towers = isOfChannels ? undefined : places
  })
  // the user may come back from the daily control, where he has deleted towers
  onShown(() => void state.again())
  return {
    task,
    state,
    zhongzhi: once(async () => {
      if (!(await confirm('任务确认', '确定终止该任务?'))) return
      const failures: (() => unknown)[] = []
      const terminate = () => get<Answer>('/task/zhongzhi', { id: task.id, status: 4 })
      const answer = await loading(() => withoutTelling(terminate, { failures })).catch(async failure => {
        // the task may be terminated all the same: only its list can tell, and the server takes no more changes of it
        const listed = isLost(failure) && (await orNothing(loading(() => listedNow(task))))
        if (listed && isStopped(listed)) return { res: 'Y' }
        if (isLost(failure)) backToPublished()
        failures.at(-1)?.()
        throw failure
      })
      if (answer.res === 'Y') backToPublished()
      toast(answer.res === 'Y' ? '任务终止成功！' : withReason('任务终止失败！', answer))
    }),
    xiuding: once(async () => {
      // the form has to begin with the towers and people that the task has now
      await loading(state.again)
      if (!state.ready) return toast('没有取到任务的杆塔和参与人，请稍后再试')
      gotoDetail(isSpecial(task) ? 'xiugairenwuForTeShu' : 'xiugairenwu', task)
    }),
    gotoRiGuanKong: () => goto('riguankongList', { riguankongListItem: task }),
    gotoXunJian({ id, towerName, opId, latitudeBaidu, longitudeBaidu, towerLandformStr }: TaskTower) {
      const { workType, workTypeStr } = task
      const tower = {
        opobjid: id,
        opobjname: towerName,
        basCTower: { latitudeBaidu, longitudeBaidu },
        towerLandformStr,
      }
      goto('xunjiandetail', {
        stateParamsXunjiandetailCtrl: { ...tower, opid: opId, workType, workTypeStr, major: '2' },
      })
    },
  }
}
