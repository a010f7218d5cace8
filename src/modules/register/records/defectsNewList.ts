import { shallowRef } from 'vue'
import { http, ok } from '@/core/http'
import { gotoDetail } from '@/core/screens'
import { loadOnce } from '@/kit/load'
import type { RegisterRow, What } from '../requests'

type AtTower = { [Kind in What]?: RegisterRow[] }

/** The defects and the hazards that have been reported at a tower. */
export function defectsListNewCtrl({ item }: { item: { id: string } }) {
  const atTower = shallowRef<AtTower>({})
  const loading = loadOnce(async () => {
    const params = { towerId: item.id }
    const answer = await http<AtTower>({ method: 'get', url: '/bemrDefectRecord/getDefectListByTowerId', params })
    if (!ok(answer, '1') || !answer.t) return false
    atTower.value = answer.t
  })
  return {
    loading,
    /** One for each kind that the server has sent a list of. */
    sections: () =>
      (['defect', 'hazard'] as const).flatMap(what => {
        const rows = atTower.value[what]
        return rows ? [{ what, rows }] : []
      }),
    open: (what: What, row: RegisterRow) => gotoDetail(`${what}MyDetail`, row),
  }
}
