import { context } from '@/core/context'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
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
