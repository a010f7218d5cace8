import { asList } from '@/core/locals'
import type { YsDefect } from '@/domain/acceptance/defect'
import { checkTypeOf, measurementKinds, stores, type TiedRecord } from '@/domain/measure/kinds'

export interface Measurement {
  kind: string
  name: string
  item: TiedRecord & { inspectionDate?: string }
  /** It follows an earlier one of its kind: it was taken for a re-check. */
  again: boolean
}
/** The measurements of a defect, the latest of each kind last. Those that no form can show are left out. */
export const measurementsOf = (defect: YsDefect) =>
  Object.values(stores).flatMap(({ guage: kind, records }) =>
    asList(Reflect.get(defect, records) as TiedRecord[]).flatMap((item, at): Measurement[] => {
      const checkType = checkTypeOf(item, kind)
      return checkType ? [{ kind, name: measurementKinds[checkType].label, item, again: at > 0 }] : []
    }),
  )
