import { isUser } from '@/kit/saving'

/** One step that an application has passed, as the server's workflow tells it (`histoicFlowList`). */
export interface Step {
  activityName?: string
  assigneeName?: string
  endTime?: string
  comment?: string
}

/**
 * The steps by which somebody has decided. An application that its applicant has withdrawn, changed and submitted again
 * waits for the same approver as before.
 */
export const decisionsOn = (steps: readonly Step[], applicant?: string) =>
  steps.filter(({ assigneeName }) => assigneeName !== applicant || isUser(applicant))
