import { context } from '@/core/context'
import { http, ok } from '@/core/http'
import { asList, setting } from '@/core/locals'
import { getAppSetting } from '@/core/settings'
import { dictionaries } from '@/kit/form'
import { orLastFound } from '@/kit/load'

export interface Category {
  id: string
  name: string
}
/** Into which categories the user's company sorts hazards, defects or risks. */
export async function categoriesOf(type?: string | number) {
  const params = { companyId: context.user.company?.id, type }
  const answer = await http<Category[]>({ method: 'get', url: '/danger/defectTypeList', params })
  return ok(answer, '1') ? asList(answer.t) : []
}
/** The same as the choices of a field; without signal those of the last time. */
export const categoryDict = dictionaries(async type => {
  const categories = await orLastFound(`categories_${type}`, () => categoriesOf(type))
  return categories.map(({ id, name }) => ({ value: id, label: name }))
})
/** The deployment asks for the category of what is reported: it then has to be chosen. */
export const needsCategory = () =>
  orLastFound('defect_type_show', async () => String((await getAppSetting('defect_type_show'))?.value) === '1')
/** Asks for the categories of each type that a report offers: `danger_type_show` may have settled it. */
export function offeredCategories() {
  const preset = Number(setting('danger_type_show') ?? 0)
  const types = preset ? [preset - 1] : [0, 1, 2]
  return Promise.all(types.map(type => categoryDict(String(type))()))
}
