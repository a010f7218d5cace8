import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import type { DictItem } from '@/core/dicts'
import { httpBare } from '@/core/http'
import { goto } from '@/core/screens'
import { scopedConditions, towerRange } from '@/domain/pick/scopedConditions'
import { spokenTime } from '@/kit/dates/format'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { listScreen, serverPage, whileFull } from '@/kit/list'
import type { CrossingCheck } from './requests'

const thisMonth = () => ({ startDateStr: `${getNowDate().slice(0, 7)}-01`, endDateStr: getNowDate() })
const day = (key: keyof ReturnType<typeof thisMonth>, label: string): Condition => ({
  key,
  label,
  date: { min: '2016-02-01' },
  cleared: () => thisMonth()[key],
})
async function voltageLevels() {
  const params = { status: 2 }
  return (await httpBare<{ dianyaList?: DictItem[] }>({ method: 'get', url: '/bas/getAllLine', params })).dianyaList
}

/** The checks of crossing points that the user's role lets him see. At first the list has his own of this month. */
export function acrossCheckRecordCtrl() {
  let dianyaList: DictItem[] | undefined
  async function loadedLevels() {
    dianyaList ??= await voltageLevels()
    return dianyaList
  }
  const scope = scopedConditions({
    person: 'checkUser',
    line: 'lineId',
    team: { id: context.user.deptId, name: context.user.deptName },
    grades: loadedLevels,
    tellBy: 'notice',
    keepsPerson: true,
  })
  const filter = listFilter(
    [
      ...scope.conditions,
      day('startDateStr', '开始日期'),
      day('endDateStr', '结束日期'),
      { key: 'acrossPointName', label: '交跨点名称', encode: 'uri' },
    ],
    { start: { ...thisMonth(), ...scope.own }, button: '查询', resetSearches: true },
  )

  return listScreen<CrossingCheck>({
    title: '交跨排查记录',
    filter,
    pages: ({ pageNo, conditions }) =>
      serverPage(pageNo, {
        method: 'get',
        url: '/across/getAcrossRecords',
        params: { ...conditions, ...towerRange(conditions) },
        success: null,
        paging: whileFull(10),
      }),
    row: check => ({
      title: check.acrossPointName ?? check.acrossName,
      right: check.acrossTypeName,
      lines: [[check.checkUserName, check.deptName].filter(Boolean).join(' · '), spokenTime(check.checkDate)],
    }),
    open: check => goto('acrossRecordDetails', { item: check.id }),
  })
}
