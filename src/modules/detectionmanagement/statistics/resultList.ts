import { shallowReactive } from 'vue'
import { type KindCode, detectionKinds } from '@/domain/detection/kinds'
import { densitiesOf, type ResultField, type ResultKey, resultTone } from '@/domain/detection/results'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { dictItems, type Items } from '@/kit/form/dictionaries'
import { textOf } from '@/kit/form/fields'
import { listScreen } from '@/kit/list/listScreen'
import { counted } from '@/kit/list/serverPage'
import { detectDates, resultConditions, yearIn } from './conditions'
import { statisticsPage } from './requests'

interface ResultListParams {
  code: KindCode
  /**
   * The conditions that it begins with, as a filter holds them; with `type` "2" crossings are listed from their ledger.
   */
  jcTjSearchData?: Record<string, string>
}
/** What is shown of a record of any kind; each kind has its own name for the day. */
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

/** The records of one kind of detection, to be looked at only. */
export function resultListCtrl({ code, jcTjSearchData: handed }: ResultListParams) {
  const { name, results } = detectionKinds[code]
  const { dates = detectDates, fields } = results
  const ledger = handed?.type === '2' ? results.ledger : undefined

  const { beginDetectDate, endDetectDate } = { ...yearIn(detectDates), ...handed }
  const start = { ...handed, [dates[0]]: beginDetectDate, [dates[1]]: endDetectDate }
  const own = fields.map(([key, label, dict]): Condition => ({ key, label, dict, when: () => !!dict }))
  // what was handed over and is no condition here goes out as it came
  const passedOn = handed && { beginDetectDate, endDetectDate, type: handed.type }

  const dictionaries = shallowReactive<Partial<Record<ResultKey, Items>>>({})
  for (const [key, , dict] of fields) if (dict) void dictItems(dict).then(items => (dictionaries[key] = items))
  /** A result without a dictionary is shown as it came. */
  const labelOf = (row: ResultRow, [key, , dict]: ResultField) =>
    dict
      ? dictionaries[key]?.find(item => String(item.value) === String(row[key]))?.label
      : textOf(row[key]) || undefined

  return listScreen<ResultRow>({
    title: ledger?.name ?? name,
    filter: listFilter([...resultConditions(dates), ...own], { start, resetSearches: true }),
    pages: ({ pageNo, conditions }) =>
      statisticsPage(pageNo, {
        method: results.method ?? 'post',
        url: ledger?.url ?? results.url,
        params: { ...passedOn, ...conditions },
        timeout: 15_000,
        success: results.success ?? '0',
        paging: counted(8),
      }),
    row(row) {
      const texts = fields.map(field => labelOf(row, field))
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
