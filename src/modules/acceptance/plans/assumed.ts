/** What no server is known to speak; `docs/servers/` lists it. */

/** The dictionary of the types of group. */
export const groupTypes = 'YS_PANEL_TYPE'
/** With a type's value behind it, this names the dictionary of that type's groups. */
export const groupNames = 'YS_PANEL_NAME'

export interface AssumedPlanMembers {
  /** What the group is called, as a task has it. */
  lName?: string
}
