/** One step that an application has passed, as the server's workflow tells it (`histoicFlowList`). */
export interface Step {
  activityName?: string
  assigneeName?: string
  endTime?: string
  comment?: string
}
