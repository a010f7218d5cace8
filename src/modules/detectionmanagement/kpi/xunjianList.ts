import { reactive, shallowRef } from 'vue'
import { goto } from '@/core/screens'
import { resultTone } from '@/domain/detection/results'
import { spokenTime } from '@/kit/dates/format'
import { monthStrip } from '@/kit/dates/monthStrip'
import type { Items } from '@/kit/form'
import { listScreen, serverPage } from '@/kit/list'
import { orNothing } from '@/kit/load'
import type { ListedKpi } from './assumed'
import { findRecords, kpiDict, type KpiRecord } from './requests'

/** The records of the KPI with the code `item`, a month at a time. */
export function xunjianListCtrl({ item }: { item: string }) {
  const kpi = reactive({ name: '巡检记录', code: item })
  const period = monthStrip(undefined, { again: true, remembersTap: true })

  const conclusions = shallowRef<Items>()
  const conclusionOf = ({ kpiStatis }: KpiRecord) =>
    conclusions.value?.find(({ value }) => String(value) === String(kpiStatis))?.label

  return listScreen<KpiRecord>({
    title: () => kpi.name,
    period,
    pages({ pageNo }) {
      // the records do not wait for the words of their conclusions
      void orNothing(kpiDict('KPI_STATIS')()).then(known => (conclusions.value = known ?? conclusions.value))
      return findRecords(item, period.yearMonth, pageNo, ({ name = kpi.name, code = kpi.code }) =>
        Object.assign(kpi, { name, code }),
      )
    },
    row: record => ({
      title: record.objNames || kpi.name,
      right: conclusionOf(record),
      tone: resultTone(conclusionOf(record)),
      lines: [spokenTime(record.signDateStr), record.remarks],
    }),
    open: record => goto('xunjianDetail', { item: record, code: kpi.code }),
    buttons: () => [{ label: '新增记录', look: 'main', run: () => goto('thermometry', { item: kpi.code }) }],
  })
}

/** The KPIs to choose from. `item` is a code that replaces that of the chosen KPI; a menu hands none over. */
export function xunjianKPICtrl({ item }: { item?: string } = {}) {
  const codeOf = (kpi: ListedKpi) => item || kpi.code || ''
  const gotoKpi = (kpi: ListedKpi) => goto('thermometry', { item: codeOf(kpi), kpi })

  return listScreen<ListedKpi>({
    title: '巡检项目',
    pages: () => serverPage(1, { method: 'post', url: '/xunjian/findXjKpiList', success: '1' }),
    row: kpi => ({ title: kpi.name }),
    open: gotoKpi,
    actions: kpi => [
      { label: '查看记录', run: () => goto('xunjianList', { item: codeOf(kpi) }) },
      { label: '开始巡检', look: 'main', run: () => gotoKpi(kpi) },
    ],
  })
}
