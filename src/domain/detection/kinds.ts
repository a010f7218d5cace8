import { context } from '@/core/context'
import { alert, loading } from '@/core/feedback'
import { http, ok, type Request } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { goto, gotoNamed } from '@/core/screens'
import { newCrossingRecord } from './newCrossingRecord'
import { blue, green, orange, passedOrNot, red, type ResultList, resultList, type ResultSlice } from './results'
import { type PhotoKey, type StandardCode, type StandardFamily, standardKinds, type StandardRow } from './standardKinds'
import type { TowerPrefill } from './towerPrefill'

export type { TowerPrefill } from './towerPrefill'

/** What a standard form opens with: a new record ("0"), or a stored one to look at ("1") or to change ("2"). */
export type Entry = ({ show: '0' } & TowerPrefill) | { show: '1' | '2'; id: string }

interface DetectionKind {
  name: string
  /** Shows a stored record. */
  open(id: string): unknown
  /** Begins a record at a tower. */
  start(tower: TowerPrefill): unknown
  /** Asks for a stored record. */
  record(id: string): Request
  /** The members that hold the photos which go with a problem into its defect report. */
  photos?: readonly PhotoKey[]
  /** The classes that its results are counted in; a kind without classes shows only how many records it has. */
  slices: readonly ResultSlice[]
  /** What the classes count, where that is not every record. */
  counted?: string
  results: ResultList<Family>
}

/** Opens the form of a standard kind. */
export const enterStandard = (family: string, entry: Entry) => gotoNamed(`olvuDetection${family}Form`, { entry })
/** Asks for a record of a standard kind; without an id, for what a new one begins with. */
export const standardRequest = (family: string, id?: string): Request => ({
  method: 'post',
  url: `/olvuDetection${family}/form`,
  params: { userId: context.user.id, id },
  timeout: 15_000,
})
const standard = ({ name, family, photos, slices, results }: StandardRow): DetectionKind => ({
  name,
  open: id => enterStandard(family, { id, show: '1' }),
  start: tower => enterStandard(family, { ...tower, show: '0' }),
  record: id => standardRequest(family, id),
  photos,
  slices,
  results: resultList(family as StandardFamily, ...results),
})
/** For a kind whose screen is given the whole of a stored record, not its id. */
function fetched(url: string, show: (item: { id: string }) => void) {
  const record = (id: string): Request => ({ method: 'post', url, params: { id } })
  async function open(id: string) {
    const answer = await loading(() => http<{ id: string } | undefined>(record(id)))
    // without a record these screens would begin a new one
    if (ok(answer, '0') && answer.t) show(answer.t)
    else void alert('提示', refusalText(answer) || '记录不存在')
  }
  return { record, open }
}

type Family = 'Jddzcl' | 'Jkjc' | 'Hwjc' | 'Xgjc' | StandardFamily
export type KindCode = 'GPJDDZCL' | 'JKJC' | 'HWJC' | 'XGJC' | StandardCode

const standards = Object.fromEntries(
  Object.entries(standardKinds).map(([code, row]) => [code, standard(row)]),
) as Record<StandardCode, DetectionKind>

/** The kinds of detection by their codes: a problem's `xmCode`, a task's `kpiId`. */
export const detectionKinds: Record<KindCode, DetectionKind> = {
  GPJDDZCL: {
    name: '接地电阻测量',
    ...fetched('/olvuDetectionClresistance/formForClresistance', item =>
      goto('addDetectionClresistanceReadonly', { item, type: '2' }),
    ),
    start: jdItem => goto('addDetectionClresistance', { jdItem }),
    slices: passedOrNot,
    results: {
      ...resultList('Jddzcl', ['gaugeflag', '是否合格', 'JCGL_GAUGEFLAG']),
      dates: ['examineTimeStart', 'examineTimeEnd'],
    },
  },
  JKJC: {
    name: '交跨检测',
    record: id => ({ method: 'post', url: '/olvuDetectionJcky/getJxkyTaiZhangRecordDetails', params: { id } }),
    open: item => goto('modifyJckyTaiZhangRecode', { item, type: '1' }),
    start: newCrossingRecord,
    slices: passedOrNot,
    results: {
      ...resultList('Jkjc', ['ifhg', '是否合格', 'JCGL_KYW_IFHG']),
      url: '/olvuDetectionJcky/getJckyrecordDetailPage',
      method: 'get',
      success: '1',
      ledger: { name: '交跨台账', url: '/olvuDetectionJcky/getJckyDetailPage' },
    },
  },
  HWJC: {
    name: '红外测温',
    ...fetched('/detect/formForInfrared', item => goto('addInfrared', { item, type: '2' })),
    start: hwItem => goto('addInfrared', { hwItem }),
    slices: [
      ['zcsl', '正常', green],
      ['ybsl', '一般', blue],
      ['yzsl', '严重', orange],
      ['wjqxsl', '危机缺陷', red],
    ],
    results: resultList('Hwjc', ['conclusion', '检测结论', 'JC_RESULT']),
  },
  XGJC: {
    name: 'X光检测',
    ...fetched('/detect/formForXRay', item => goto('addXRry', { item, type: '2' })),
    start: xgItem => goto('addXRry', { xgItem }),
    counted: '缺陷数',
    slices: [
      ['yjsl', 'Ⅰ级缺陷', blue],
      ['ejsl', 'Ⅱ级缺陷', orange],
      ['sjsl', 'Ⅲ级缺陷', red],
    ],
    results: resultList('Xgjc', ['conclusion', '检测结论', 'xray_result']),
  },
  ...standards,
}
/** The kind of a code from a server; nothing for any other text, such as the id of a KPI. */
export const kindOf = (code = '') =>
  Object.hasOwn(detectionKinds, code) ? detectionKinds[code as KindCode] : undefined
