// What no server is known to speak, and is only shown; docs/servers/ lists it.

/** One step that an application has taken, named as the main server names those of materials. */
export interface StepRow {
  approverName?: string
  /** The decision in words. */
  shResult?: string
  approveRemark?: string
  approveTimeStr?: string
}
