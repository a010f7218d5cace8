import { onScopeDispose, ref, watch } from 'vue'
import { confirm, loading, showToastTop } from '@/core/feedback'
import { jxHttp, ok } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { returnTo, useShown } from '@/core/screens'
import type { PlanProgress } from './requests'

const path = '/plantask/app/flightTaskDay'
const isDone = ({ unTowerNum, doneTowerNum, towerNum }: PlanProgress = {}) =>
  String(unTowerNum) === '0' && Number(doneTowerNum) === Number(towerNum)

/**
 * Returns a function that asks the server whether all towers of the plan are done. If they are, the plan's airspace is
 * given back after half a minute, unless the pilot objects or leaves the screen.
 */
export function airspace(dayTaskId: string, type: string) {
  const params = { dayTaskId }
  const shown = useShown()
  let isClosed = false
  /** Closes the question that the pilot sees. */
  let openQuestion: AbortController | undefined
  watch(shown, () => openQuestion?.abort(), { flush: 'sync' })
  onScopeDispose(() => {
    isClosed = true
    openQuestion?.abort()
  })

  /** Whether the pilot agrees, or lets the half minute pass. */
  async function putingTime(question: AbortController) {
    const maxtime = ref(30)
    const timer = setInterval(() => {
      maxtime.value--
      if (maxtime.value < 0) question.abort()
    }, 1000)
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
    returnTo('provinceFlightPlan', { item: type })
  }

  return async function findTaskDayRecord() {
    const { t } = await jxHttp<PlanProgress[] | undefined>({ method: 'get', url: `${path}/findTaskDayRecord`, params })
    const canAsk = shown.value && !isClosed && !openQuestion
    if (!canAsk || !isDone(t?.[0])) return
    openQuestion = new AbortController()
    try {
      if (await putingTime(openQuestion)) await autoUpdateTaskDayStatus()
    } finally {
      openQuestion = undefined
    }
  }
}
