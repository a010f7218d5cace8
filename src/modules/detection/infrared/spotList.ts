import { loading } from '@/core/feedback'
import { goto } from '@/core/screens'
import { deleteRecord } from '@/domain/crossings/lists'
import { detectionKinds } from '@/domain/detection/kinds'
import { resultTone } from '@/domain/detection/results'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { listFilter } from '@/kit/filter/listFilter'
import type { Items } from '@/kit/form'
import { counted, serverPage } from '@/kit/list'
import { lineConditions, teamConditions, towerCondition } from '../frame/companyPlaces'
import { recordList } from '../frame/recordList'
import { storedRecord } from '../frame/storedRecord'
import { spotDictionaries } from './assumed'
import { infrared, type Spot, type SpotKind, xRay } from './kinds'

/** The members that say where on a tower a spot lies, in the order in which a row says it. */
const placeKeys = ['phase', 'sizeSide', 'detectPart', 'subConductor'] as const

function spotList({ code, family, form, people, conclusions }: SpotKind) {
  const dictionaries: Partial<Record<(typeof placeKeys)[number], Items>> = {}
  /** If one of them cannot be had, the rows do without its words. */
  const loadDictionaries = () =>
    Promise.allSettled(placeKeys.map(async key => (dictionaries[key] ??= await spotDictionaries[key]())))
  /** A tower has several spots on one day: without this, their rows may read alike. */
  function placeOn(row: Spot) {
    const labelOf = (key: (typeof placeKeys)[number]) =>
      dictionaries[key]?.find(({ value }) => String(value) === String(row[key]))?.label
    const labels = placeKeys.map(labelOf)
    const subConductor = labels.pop()
    return [...labels, subConductor && `子导线${subConductor}`].filter(Boolean).join(' · ')
  }

  /** Asks for the record first: if it is gone by now, the user is told here, and no form opens. */
  async function modify(id: string) {
    const item = await loading(() => storedRecord<Spot>(`/detect/formFor${family}`, id))
    if (item) goto(form, { item })
  }

  return recordList<Spot & { id: string }>({
    title: detectionKinds[code].name,
    code,
    filter: listFilter(
      [
        ...lineConditions({ byGrade: true }),
        towerCondition('towerName'),
        ...teamConditions(people),
        { key: 'conclusion', label: '检测结论', title: '选择结论', dict: conclusions },
        { key: 'isTtsh', label: '是否同塔', dict: 'yes_no' },
        { key: 'startDateStr', label: '开始日期', date: {}, optional: true },
        { key: 'endDateStr', label: '结束日期', date: {}, optional: true },
      ],
      { resetSearches: true },
    ),
    request: conditions => ({
      method: 'post',
      url: `/detect/find${family}sPage`,
      params: { ...conditions, sortType: '1' },
      success: null,
      paging: counted(8),
    }),
    // together, as a row that grows later would move the buttons below it
    page: async (...asked) => (await Promise.all([serverPage(...asked), loadDictionaries()]))[0],
    row: row => ({
      title: nameOfTower(row),
      right: row.conclusionName,
      tone: resultTone(row.conclusionName),
      lines: [
        placeOn(row),
        row.detectTemp ? `检测温度 ${row.detectTemp}℃ · 温差 ${row.tempDiff || '—'}℃` : row.abnormalDescription,
        [spokenTime(row.detectDateStr?.slice(0, 10)), row.implementationUnit].filter(Boolean).join(' · '),
      ],
    }),
    open: ({ id }) => detectionKinds[code].open(id),
    actions: ({ id }) => [{ label: '修改', run: () => modify(id) }],
    add: () => goto(form),
    remove: {
      offered: flag => flag !== 'deleteFalse',
      run: ({ id }) => deleteRecord({ url: `/detect/delete${family}`, params: { id } }),
    },
  })
}

export const infraredListCtrl = () => spotList(infrared)
export const xRayListCtrl = () => spotList(xRay)
