import { http, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { storeQuery } from '@/domain/material/labels'
import type { Field } from '@/kit/form'
import type { Usage } from './requests'

/** The lines, or the towers of a line, as the choices of a field. */
async function choices(url: string, params?: Params) {
  const { t } = await http<{ id: string; name?: string; lineName?: string; towerName?: string }[]>(
    storeQuery(url, params),
  )
  return asList(t).map(({ id, towerName, name, lineName }) => ({
    value: id,
    label: towerName ?? name ?? lineName ?? '',
  }))
}
/** Where a material was used. */
export const usageFields: Field<Usage>[] = [
  {
    key: 'useLine',
    labelKey: 'useLineName',
    label: '使用线路',
    required: true,
    offers: () => choices('/Material/getLineList'),
    empties: ['useTower', 'useTowerName'],
  },
  {
    key: 'useTower',
    labelKey: 'useTowerName',
    label: '使用杆塔',
    required: true,
    when: form => !!form.useLine,
    offers: form => choices('/Material/getTowerList', { 'line.id': form.useLine }),
  },
  { key: 'remark', label: '备注', type: 'area' },
]
