import { shallowRef } from 'vue'
import { http, ok } from '@/core/http'
import { gotoDetail } from '@/core/screens'
import { loadOnce } from '@/kit/load/loadOnce'
import type { RegisterRow, What } from '../requests'

type AtTower = { [Kind in What]?: RegisterRow[] }

/** What is known at a tower already: its defects, and its hazards. */
export function defectsListNewCtrl({ item }: { item: { id: string } }) {
  const known = shallowRef<AtTower>({})
  const loading = loadOnce(async () => {
    const params = { towerId: item.id }
    const answer = await http<AtTower>({ method: 'get', url: '/bemrDefectRecord/getDefectListByTowerId', params })
    if (!ok(answer, '1') || !answer.t) return false
    known.value = answer.t
  })
  return {
    loading,
    /** A kind that the answer does not name has none. */
    sections: () =>
      (['defect', 'hazard'] as const).flatMap(what => (known.value[what] ? [{ what, rows: known.value[what] }] : [])),
    open: (what: What, row: RegisterRow) => gotoDetail(`${what}MyDetail`, row),
  }
}
