import { showToastTop } from '@/core/feedback'
import { switchTo, whetherShown } from '@/core/screens'
import { dropDraft, paperOf } from '@/kit/saving'
import type { Kind } from '../common/assumed'
import { requisitionOf } from '../requisitions/requests'

/** The statuses of requisitions that have been issued. */
export const issuedStatuses = ['7', '8']

/** The name under which the phone keeps the form that issues a requisition. */
export const issueForm = (applyId: string) => `issue_${applyId}`
/**
 * Returns the function that loads the requisition for the form that issues it. The list from which the form was opened
 * may be old: what a colleague has issued meanwhile is shown as issued, in place of the form.
 */
export function requisitionToIssue(kind: Kind, applyId: string) {
  const isShown = whetherShown()
  return async () => {
    const requisition = await requisitionOf(kind, applyId)
    if (!issuedStatuses.includes(String(requisition?.status))) return requisition
    // what a lost answer has left of the form has arrived, or a colleague was quicker
    void dropDraft(paperOf(issueForm(applyId)), true)
    if (isShown()) {
      switchTo('ckDetail', { applyId })
      showToastTop('该申请已出库')
    }
    return undefined
  }
}
