import { context } from '@/core/context'
import { alert, busy, loading, notice, once, toast } from '@/core/feedback'
import { ok, tellFailed } from '@/core/http'
import { asList } from '@/core/locals'
import { sortedJson } from '@/kit/form'
import { paperFacts, paperTexts } from '../audits/paper'
import type { Waiting } from './categories'
import { awaitsPublishing, decidePlans, type PlanReview } from './planReviews'

const factsOf = (row: Waiting) => [row.id, paperFacts(row), paperTexts(row)]

/**
 * The plans that the user has ticked for one decision. `renew` loads the list that they stand in; false when it is
 * refused.
 */
export function batchReview(rowsOf: (batch: PlanReview) => Waiting[], renew: () => Promise<boolean>) {
  /**
   * The ticked rows as they are listed now. A plan that has been decided on since its tick is left out: it is gone from
   * the list, or waits for its next step, and "通过" would publish it.
   */
  const ticked = (batch: PlanReview) =>
    asList(context[batch.ticked]).flatMap(({ id, status }) => {
      const isUndecided = (row: Waiting) => row.id === id && String(row.status) === String(status)
      return rowsOf(batch).find(isUndecided) ?? []
    })
  const isTicked = (batch: PlanReview, row: Waiting) => ticked(batch).some(({ id }) => id === row.id)
  /** Ticks a plan, or takes its tick away. */
  function checktXunshiTower(batch: PlanReview, row: Waiting) {
    const others = ticked(batch).filter(({ id }) => id !== row.id)
    // one button decides on all ticked plans: "通过" would publish those that have been reviewed already
    const isOtherKind = (other: Waiting) => awaitsPublishing(batch, other) !== awaitsPublishing(batch, row)
    if (others.some(isOtherKind)) return void notice('待审核和待发布的计划不能同时选择')
    context[batch.ticked] = isTicked(batch, row) ? others : [...others, row]
  }

  /** A decision got no answer: until the list has been loaded anew, nobody knows whether these plans still wait. */
  let inDoubt = false
  async function renewed() {
    inDoubt = !(await renew())
    return !inDoubt
  }
  async function tellUnanswered(batch: PlanReview, failure: unknown): Promise<undefined> {
    inDoubt = true
    // the decision may have arrived all the same
    await Promise.allSettled([loading(renewed)])
    if (inDoubt || ticked(batch).length) tellFailed(failure, () => toast('请求失败！', 'bottom'))
    else sayDecided()
  }
  const sayDecided = () => void alert('提示', '该记录已进入下一步，请核对是否为您提交的结果。')
  const reviewNext = once(async (batch: PlanReview, decision: string) => {
    const seen = ticked(batch)
    if (inDoubt || seen.length) {
      // the rows go out whole: they must not bring back what has been corrected since
      if (!(await loading(renewed))) return
      // the decision before has arrived, and may have been another one than this, or a colleague has decided
      if (seen.length && !ticked(batch).length) return sayDecided()
    }
    const rows = ticked(batch)
    if (!rows.length) return void notice(batch.none)
    if (sortedJson(rows.map(factsOf)) !== sortedJson(seen.map(factsOf)))
      return void alert('提示', '所选计划刚被修改或处理，请核对后重新提交')
    const send = () => decidePlans(batch, rows, decision, { quiet: true })
    const answer = await busy('加载中...', send).catch(failure => tellUnanswered(batch, failure))
    if (answer === undefined) return
    context[batch.ticked] = []
    toast(answer.flag || (ok(answer, '0') ? '审核成功' : '审核失败'), 'bottom')
    if (ok(answer, '0')) await renew()
  })
  return { ticked, isTicked, checktXunshiTower, reviewNext }
}
