import type { YsDefect } from '@/domain/acceptance/defect'
import type { TiedRecord } from '@/domain/measure/definition'
import { kindOf, measurementsIn } from '@/domain/measure/definitions'
import type { Verdict } from '@/domain/measure/measurement'

export interface Measurement {
  kind: string
  name: string
  item: TiedRecord & { inspectionDate?: string; examinerName?: string }
  verdict?: Verdict
  /** It follows an earlier one of its kind: it was taken for a re-check. */
  again: boolean
  isOfFoundation: boolean
}
/** The measurements of a defect, the latest of each kind last. Those that no form can show are left out. */
export const measurementsOf = (defect: YsDefect) =>
  measurementsIn(defect).flatMap(({ guage, item, at }): Measurement[] => {
    const kind = kindOf(item, guage)
    if (!kind) return []
    const { label: name, defectPage } = kind
    return [
      { kind: guage, name, item, verdict: kind.storedVerdict?.(item), again: at > 0, isOfFoundation: !!defectPage },
    ]
  })
/** What the measurements of a defect have found, as one text: a review and a re-check rest on that. */
export const findingsOf = (defect: YsDefect) =>
  JSON.stringify(
    measurementsOf(defect).map(({ kind, item, verdict }) => [kind, item.id, item.inspectionDate, verdict?.text]),
  )
