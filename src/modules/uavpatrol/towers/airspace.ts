import { onScopeDispose, ref, watch } from 'vue'
import { confirm, loading, showToastTop } from '@/core/feedback'
import { jxHttp, ok } from '@/core/http'
import { returnTo, useShown } from '@/core/screens'
import { refusalText } from '@/kit/list/serverPage'
import type { PlanProgress } from './requests'

const path = '/plantask/app/flightTaskDay'
const isDone = ({ unTowerNum, doneTowerNum, towerNum }: PlanProgress = {}) =>
  String(unTowerNum) === '0' && Number(doneTowerNum) === Number(towerNum)

/**
 * Answers the check of whether a plan is done. When it is, its airspace is given back after half a minute, unless the
 * pilot objects or leaves the screen.
 */
export function airspace(dayTaskId: string, type: string) {
  const params = { dayTaskId }
  const shown = useShown()
  let ended = false
  let asking: AbortController | undefined
  watch(shown, () => asking?.abort(), { flush: 'sync' })
  onScopeDispose(() => {
    ended = true
    asking?.abort()
  })

  async function putingTime(question: AbortController) {
    const maxtime = ref(30)
    const timer = setInterval(() => --maxtime.value < 0 && question.abort(), 1000)
    const agreed = await confirm('是否自动终结？', '空域将在', {
      running: { figure: () => `${maxtime.value}s`, after: '自动终结' },
      ok: '是',
      cancel: '否',
      signal: question.signal,
    })
    clearInterval(timer)
    return agreed || maxtime.value < 0
  }
  async function autoUpdateTaskDayStatus() {
    const answer = await loading(() => jxHttp({ method: 'post', url: `${path}/autoUpdateTaskDayStatus`, params }))
    if (!ok(answer, '0')) return showToastTop(refusalText(answer) || '空域终结失败!')
    showToastTop('更新成功!')
    if (!ended) returnTo('provinceFlightPlan', { item: type })
  }

  return async function findTaskDayRecord() {
    const { t } = await jxHttp<PlanProgress[] | undefined>({ method: 'get', url: `${path}/findTaskDayRecord`, params })
    if (!isDone(t?.[0]) || asking || ended || !shown.value) return
    asking = new AbortController()
    try {
      if (await putingTime(asking)) await autoUpdateTaskDayStatus()
    } finally {
      asking = undefined
    }
  }
}
