import { context } from '@/core/context'
import { silently } from '@/core/http'
import { needsCategory, offeredCategories } from '@/domain/danger/categories'
import { isOM } from '@/domain/danger/edition'
import { gradeField } from '@/domain/danger/grades'
import { defectFields } from '@/domain/danger/reportedFields'
import { stationUsers } from '@/domain/pick/staff'
import { findOwnTowers } from '@/domain/report/towerReport'
import { findTeam } from '@/domain/visit/companions'
import { dictItems } from '@/kit/form'

/** What a report at a tower has to be given: its form finds that again without signal, also where it was never opened. */
export function reportChoices() {
  const fields = isOM() ? defectFields : [gradeField]
  const choices = silently(() => Promise.all(fields.map(({ dict }) => dictItems(dict))))
  const categories = async () => (await silently(needsCategory)) && silently(offeredCategories)
  return Promise.all([choices, !isOM() && categories(), silently(findOwnTowers)])
}
/** Who can be responsible for a detection. Its forms go by either id of the user's station, which mostly are the same. */
export function colleagues() {
  const stations = new Set([context.user.office?.id, context.user.deptId].filter(Boolean))
  return silently(() => Promise.all([...stations].map(id => stationUsers(id))))
}
/** Who can have come along to a tower: a check-out asks that also without signal. */
export const companions = () => findTeam(silently)
