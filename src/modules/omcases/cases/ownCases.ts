import { reactive } from 'vue'
import { whenOutdated } from '@/core/renewal'
import { openCases } from '@/domain/report/hazardCase'
import { pagedList, type PagedListOf, serverPage } from '@/kit/list'
import { type Case, get } from './requests'

/** The two tabs of the report: its form, and the user's open cases with their count. */
export function ownCases() {
  const list: PagedListOf<Case> = pagedList(
    async () => {
      void getDangerCount()
      const loaded = await serverPage<Case>(1, { ...openCases(), success: '1' })
      // a refusal leaves the cases that are shown
      return 'refused' in loaded && list.rows.length ? list.rows : loaded
    },
    { start: false },
  )
  const page = reactive({
    view: 'report' as 'report' | 'defects',
    count: 0,
    report() {
      page.view = 'report'
    },
    defects() {
      page.view = 'defects'
      return list.refresh()
    },
  })
  async function getDangerCount() {
    const params = { dataSources: '1', ...openCases().params, dangerRecordType: 1 }
    const { t } = await get<number>('/olvuHiddenDangerYJ/getDangerCount', params)
    // an answer without a number leaves the count that is shown
    const count = Number(t ?? NaN)
    if (!isNaN(count)) page.count = count
  }
  void getDangerCount()
  whenOutdated(() => page.view === 'defects' && list.renew())
  return { page, list }
}
