/** What the ledger forms, the applications and the stand-in servers must agree on. */

/** What a form does with its record, and an application with the ledger. Only the lists stop a record, no form does. */
export type Mode = '0' | '1' | '2' | '3' | '4'
export const mode = { add: '0', view: '1', modify: '2', replace: '3', stop: '4' } as const satisfies Record<
  string,
  Mode
>
/** How people call what is applied for. */
export const operations: Record<string, string> = { 0: '新增', 2: '修改', 3: '更换', 4: '停运' }
/** The user's own applications, those that wait for the user's decision, and those the user has decided. */
export const listTypes = { own: '1', toDecide: '2', decided: '3' } as const
/** Values of the dictionary APPLY_STATE. */
export const applyStates = { running: '1', passed: '2', rejected: '3', withdrawn: '4' } as const

/** Members of a ledger record of any kind, by their names. */
export type Values = Record<string, unknown>
/**
 * Names that are not for an applicant to give. `merge` would write "__proto__" into all objects of the client. By others, such
 * as "__v_isRef", Vue knows its own objects, and a value with a "toString" of its own cannot be drawn: an approver would not see
 * the changes beside them.
 */
const isReserved = (name: string) => name.startsWith('__') || name in Object.prototype
/** The values before or after a change, as an application carries them: a text that is the applicant's. */
export const valuesOf = (json?: string): Values =>
  (json && JSON.parse(json, (name, value) => (isReserved(name) ? undefined : value))) || {}
export const isRecord = (value: unknown): value is Values => typeof value === 'object' && value !== null
/** Puts values into a record; a record inside it is not replaced whole. */
export function merge(into: object, values: object) {
  const record = into as Values
  for (const [key, value] of Object.entries(values)) {
    if (isRecord(value) && isRecord(record[key])) Object.assign(record[key], value)
    else record[key] = value
  }
}
