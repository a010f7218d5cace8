import { context } from '@/core/context'
import type { DictItem } from '@/core/dicts'
import type { Params } from '@/core/http'
import { asList } from '@/core/locals'
import { getMaterialMenu } from '@/domain/material/answers'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { askedAhead } from '@/kit/load'
import { typeItems, useTypes, wldwList } from '../requisitions/choices'

/** A choice of the server's. Nobody knows whether its members are `id` and `name`, or `value` and `label`. */
type Choice = { id?: string; value?: string; name?: string; label?: string }
interface Menu {
  aplyUserList?: Choice[]
  statusList?: Choice[]
  officeList?: Choice[]
}
/** The choices of the search forms, asked for while the list opens. */
const menuAhead = (params?: Params) => askedAhead(() => getMaterialMenu<Menu>(params))
const items = (rows?: Choice[]) =>
  asList(rows).map(({ id = '', value = id, name = '', label = name }): DictItem => ({ value, label }))
const byName = (rows?: Choice[]) => items(rows).map(({ label }) => ({ value: label, label }))

/** A filter, and what its list is asked with: nothing before the first search, then the conditions and `others`. */
function search(offered: Condition[], others?: Params) {
  const filter = listFilter(offered)
  let hasSearched = false
  filter.onSearch(() => (hasSearched = true))
  return { filter, params: (conditions: Params) => (hasSearched ? { ...conditions, ...others } : {}) }
}

export function requisitionSearch() {
  const menu = menuAhead({ guessFlag: 1 })
  return search(
    [
      { key: 'materialCode', label: '申请单号' },
      { key: 'currentStatus', label: '状态', offers: async () => items((await menu())?.statusList) },
      { key: 'rootName', label: '领用事由' },
      { key: 'applicant', label: '申请人', offers: async () => items((await menu())?.aplyUserList) },
      { key: 'applyUserName', label: '申请人姓名' },
      { key: 'officeid', label: '申请部门', offers: async () => items((await menu())?.officeList) },
      { key: 'applyType', label: '申请类型', offers: typeItems },
      { key: 'typeFlag', label: '使用类型', items: useTypes },
      { key: 'applicationUnitId', label: '外来单位', offers: wldwList },
      { key: 'applyTime', param: 'applyTimeStr', label: '领用日期', date: {}, optional: true },
    ],
    { actCurrent: context.user.id, current: context.user.id },
  )
}

export function applicationSearch(kind: 'Wx' | 'Bf') {
  const menu = menuAhead()
  return search([
    { key: 'mCode', label: kind === 'Wx' ? '维修单号' : '报废单号' },
    { key: 'applicantName', label: '申请人' },
    { key: 'applyUnitName', label: '申请单位', offers: async () => byName((await menu())?.officeList) },
    { key: `startDate${kind}`, label: '申请日期起', date: {} },
    { key: `endDate${kind}`, label: '申请日期止', date: {} },
    { key: 'rootName', label: '当前环节' },
  ])
}
