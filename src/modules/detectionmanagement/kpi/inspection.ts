import type { Values } from './kpiFields'

/** An inspection as it is filled in. */
export const fresh = () => ({
  /** When and where the user has checked in. */
  signDateStr: '',
  addr: '',
  /** The towers, as a record of this KPI names them. */
  objIds: '',
  objNames: '',
  owner: '',
  values: {} as Values,
  kpiStatis: '',
  conclusion: '',
  remarks: '',
  lateControl: '',
})
export type Inspection = ReturnType<typeof fresh>
