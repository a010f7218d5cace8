import { busy, showToastTop } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { goto } from '@/core/screens'
import { sameTowerCondition } from '@/domain/crossings/lists'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { listFilter } from '@/kit/filter/listFilter'
import { counted } from '@/kit/list'
import { lineConditions, teamConditions, towerCondition } from '../frame/companyPlaces'
import { type RecordList, recordList } from '../frame/recordList'
import { noticeMs, storedFailure, verdicts } from './fields'
import { type FollowUp, steps } from './followUp'
import { allPoints } from './judgement'
import { type Earthing, family, type Step } from './requests'

type Row = Earthing & { id: string }

const results = Object.entries(verdicts).map(([value, verdict]) => ({ value, label: verdict!.text }))
function measuredIn(row: Row) {
  const measured = allPoints.filter(point => row[`gauged${point}2`])
  const readings = measured.map(point => `${point.toUpperCase()} ${row[`gauged${point}2`]}`).join(' · ')
  const failed = measured.filter(point => storedFailure(row, point)).join('、')
  return [
    `换算值 ${readings || '—'} Ω`,
    `设计值 ${row.design || '—'} Ω${failed && ` · 不合格点 ${failed.toUpperCase()}`}`,
  ]
}
/** Where a record stands after its retrofit or acceptance; with `states` "2" the tower has passed. */
function progress({ type, states }: Row) {
  if (type !== '2' && type !== '3') return
  if (states !== '2') return '待再次改造'
  return type === '2' ? '待验收' : '已验收'
}

const earthingList = (type: Step) =>
  ({
    filter: listFilter(
      [
        ...lineConditions({}),
        towerCondition('towerNo', noticeMs),
        ...teamConditions('userId', noticeMs),
        sameTowerCondition('isSameTower'),
        { key: 'gaugeflag', label: '检测结果', items: results },
        { key: 'examineTimeStart', label: '开始日期', date: {}, optional: true },
        { key: 'examineTimeEnd', label: '结束日期', date: {}, optional: true },
      ],
      { resetSearches: true },
    ),
    request: conditions => ({
      method: 'post',
      url: `${family}/list`,
      params: { ...conditions, type, sortType: '1' },
      success: null,
      paging: counted(8),
    }),
    row: row => ({
      title: nameOfTower(row),
      right: verdicts[row.gaugeflag ?? '']?.text,
      tone: verdicts[row.gaugeflag ?? '']?.tone,
      lines: [
        ...measuredIn(row),
        // the time is that of the last step; the person has led the first measurement
        [spokenTime(row.examineTime?.slice(0, 10)), progress(row) ?? row.personName].filter(Boolean).join(' · '),
      ],
    }),
  }) satisfies Partial<RecordList<Row>>

export function clresistanceListCtrl() {
  const list = earthingList('1')
  async function deleteItem({ id }: Row) {
    const request = { method: 'post', url: `${family}/delete`, params: { id } } as const
    const answer = await busy('删除中...', () => http<string | undefined>(request))
    const isDeleted = ok(answer, '1')
    const usualText = isDeleted ? '删除成功!' : answer.flag || '删除失败!'
    showToastTop(answer.t || usualText)
    return isDeleted
  }
  return recordList<Row>({
    ...list,
    title: '接地电阻测量',
    code: 'GPJDDZCL',
    open: item => goto('addDetectionClresistanceReadonly', { item }),
    // a retrofit writes over the same record: its first measurement can no longer be corrected
    actions: ({ id, type }) => [
      type === '1' && { label: '修改', run: () => goto('updateClDetectionClresistance', { item: id }) },
    ],
    add: () => goto('addDetectionClresistance'),
    remove: { offered: flag => flag === 'deleteTrue', run: deleteItem, after: list.filter.reset },
  })
}

function followUpList(step: FollowUp) {
  const { name, form } = steps[step]
  return recordList<Row>({
    ...earthingList(step),
    title: `接地电阻${name}`,
    open: item => goto(`${form}Readonly`, { item }),
    actions: item => [{ label: name, look: 'main', run: () => goto(form, { item }) }],
  })
}
export const gzresistanceListCtrl = () => followUpList('2')
export const ysresistanceListCtrl = () => followUpList('3')
