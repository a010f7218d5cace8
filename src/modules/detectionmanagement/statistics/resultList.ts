import { shallowReactive } from 'vue'
import { type KindCode, detectionKinds } from '@/domain/detection/kinds'
import { densitiesOf, type ResultField, type ResultKey, resultTone } from '@/domain/detection/results'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { dictItems, type Items, textOf } from '@/kit/form'
import { counted, listScreen } from '@/kit/list'
import { detectDates, resultConditions, yearIn } from './conditions'
import { statisticsPage } from './requests'

interface ResultListParams {
  code: KindCode
  /** The conditions of the statistics that have opened the list. With `type` "2" the ledger of crossings is listed. */
  jcTjSearchData?: Record<string, string>
}
/** What is shown of a record. Its day has one of four names, which depends on the kind of detection. */
interface ResultRow
  extends
    Partial<Record<ResultKey, string | number>>,
    Partial<Record<'detectDate' | 'detectDateStr' | 'examineTime' | 'surveydate', string>> {
  lineName?: string
  towerNo?: string
  kywName?: string
  /** Of a salt density record. */
  details?: { esdd?: string; nsdd?: string }[]
}

/** The records of one kind of detection. They cannot be opened. */
export function resultListCtrl({ code, jcTjSearchData: searchData }: ResultListParams) {
  const { name, results } = detectionKinds[code]
  const { dates = detectDates, fields } = results
  const ledger = searchData?.type === '2' ? results.ledger : undefined

  const { beginDetectDate, endDetectDate } = { ...yearIn(detectDates), ...searchData }
  const start = { ...searchData, [dates[0]]: beginDetectDate, [dates[1]]: endDetectDate }
  const resultFields = fields.map(([key, label, dict]): Condition => ({ key, label, dict, when: () => !!dict }))
  /**
   * What the statistics have handed over is sent with every page, also where this kind's filter has no such condition.
   */
  const fixedParams = searchData && { beginDetectDate, endDetectDate, type: searchData.type }

  const dictionaries = shallowReactive<Partial<Record<ResultKey, Items>>>({})
  async function loadDictionary(key: ResultKey, dict: string) {
    dictionaries[key] = await dictItems(dict)
  }
  for (const [key, , dict] of fields) {
    if (dict) void loadDictionary(key, dict)
  }
  /** A result in words. Without a dictionary it is shown as the server sent it. */
  const labelOf = (row: ResultRow, [key, , dict]: ResultField) =>
    dict
      ? dictionaries[key]?.find(item => String(item.value) === String(row[key]))?.label
      : textOf(row[key]) || undefined

  return listScreen<ResultRow>({
    title: ledger?.name ?? name,
    filter: listFilter([...resultConditions(dates), ...resultFields], { start, resetSearches: true }),
    pages: ({ pageNo, conditions }) =>
      statisticsPage(pageNo, {
        method: results.method ?? 'post',
        url: ledger?.url ?? results.url,
        params: { ...fixedParams, ...conditions },
        timeout: 15_000,
        success: results.success ?? '0',
        paging: counted(8),
      }),
    row(row) {
      const texts = fields.map(field => labelOf(row, field))
      // the last field of every kind is its verdict
      const verdict = texts.pop()
      const day = (row.detectDate ?? row.detectDateStr ?? row.examineTime ?? row.surveydate)?.toString().slice(0, 10)
      return {
        title: nameOfTower(row),
        right: verdict,
        tone: resultTone(verdict),
        lines: [row.kywName, ...texts, densitiesOf(row.details), spokenTime(day)],
      }
    },
  })
}
