import { asList } from '@/core/locals'
import type { YsDefect } from '@/domain/acceptance/defect'
import { checkTypeOf, measurementKinds, stores, type TiedRecord } from '@/domain/measure/kinds'
import type { Verdict } from '@/domain/measure/measurement'
import { storedVerdicts } from '@/domain/measure/storedVerdicts'

export interface Measurement {
  kind: string
  name: string
  item: TiedRecord & { inspectionDate?: string; examinerName?: string }
  verdict?: Verdict
  /** It follows an earlier one of its kind: it was taken for a re-check. */
  again: boolean
}
/** The measurements of a defect, the latest of each kind last. Those that no form can show are left out. */
export const measurementsOf = (defect: YsDefect) =>
  (Object.keys(stores) as (keyof typeof stores)[]).flatMap(store => {
    const { guage: kind, records } = stores[store]
    return asList(Reflect.get(defect, records) as TiedRecord[]).flatMap((item, at): Measurement[] => {
      const checkType = checkTypeOf(item, kind)
      const verdict = storedVerdicts[store](item)
      return checkType ? [{ kind, name: measurementKinds[checkType].label, item, verdict, again: at > 0 }] : []
    })
  })
/** What the measurements of a defect have found, as one text: a review and a re-check rest on that. */
export const findingsOf = (defect: YsDefect) =>
  JSON.stringify(
    measurementsOf(defect).map(({ kind, item, verdict }) => [kind, item.id, item.inspectionDate, verdict?.text]),
  )
