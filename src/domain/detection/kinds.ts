import { context } from '@/core/context'
import { loading } from '@/core/feedback'
import { http, ok, type Request } from '@/core/http'
import { goto } from '@/core/screens'
import { newCrossingRecord } from './newCrossingRecord'
import {
  blue,
  green,
  orange,
  passedOrNot,
  red,
  type ResultField,
  type ResultList,
  resultList,
  type ResultSlice,
} from './results'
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
  /** Asks for the record whose photos go with a problem into its defect report, and names their members. */
  photos?: { request(id: string): Request; keys: readonly PhotoKey[] }
  /** The classes that its results are counted in; a kind without any is only counted. */
  slices: readonly ResultSlice[]
  /** What they count, where that is not every record. */
  counted?: string
  results: ResultList<Family>
}

const climbingPhotos = ['jdzzImgUrl', 'gtImgUrl', 'dxhdImgUrl', 'dgjImgUrl', 'ffssImgUrl'] as const
const walkingPhotos = ['jyzImgUrl', 'jjImgUrl', 'ddxImgUrl', 'qtImgUrl'] as const
export type PhotoKey = 'imgUrl' | (typeof climbingPhotos | typeof walkingPhotos)[number]

interface Standard<Family> {
  name: string
  /** In the names of its requests: `/olvuDetection<family>/form`. */
  family: Family
  /** Opens its form. */
  enter(entry: Entry): void
  /** The photos that the problem library hands on. */
  photos?: readonly PhotoKey[]
  slices: readonly ResultSlice[]
  /** The results in its statistics; the last is the verdict. */
  results: ResultField[]
}
/** A kind whose requests and screens differ from the others' in nothing but a name. */
function standard<Family extends string>({ photos, results, ...kind }: Standard<Family>) {
  const request = (id?: string): Request => ({
    method: 'post',
    url: `/olvuDetection${kind.family}/form`,
    params: { userId: context.user.id, id },
    timeout: 15_000,
  })
  return {
    ...kind,
    request,
    open: (id: string) => kind.enter({ id, show: '1' }),
    start: (tower: TowerPrefill) => kind.enter({ ...tower, show: '0' }),
    photos: photos && { request, keys: photos },
    results: resultList(kind.family, ...results),
  }
}
/** For the screens that are given the whole record. */
const fetched = (url: string, show: (item: { id: string }) => void) => async (id: string) => {
  const answer = await loading(() => http<{ id: string } | undefined>({ method: 'post', url, params: { id } }))
  // without a record these screens would begin a new one
  if (ok(answer, '0') && answer.t) show(answer.t)
}

const ifhg: ResultField = ['ifhg', '是否合格', 'IFHG']
/** A new one is a row here, its form and list in `modules/detection/standard/kinds.ts`, and its states. */
export const standardKinds = {
  CJGC: standard({
    name: '沉降观测',
    family: 'Cjgc',
    enter: (cjItem): void => goto('olvuDetectionCjgcForm', { cjItem }),
    photos: ['imgUrl'],
    slices: [
      ['aqsl', '安全', green],
      ['kksl', '可控', orange],
      ['wxsl', '危险', red],
    ],
    results: [['result', '观测结果', 'GC_RESULT']],
  }),
  DTJC: standard({
    name: '登塔检测',
    family: 'Dtjc',
    enter: (dtItem): void => goto('olvuDetectionDtjcForm', { dtItem }),
    photos: climbingPhotos,
    slices: passedOrNot,
    results: [ifhg],
  }),
  // the problem library hands on no photo of an excavation, though its form does
  JCJLMJKWJC: standard({
    name: '开挖检测',
    family: 'Kwjc',
    enter: (kwItem): void => goto('olvuDetectionKwjcForm', { kwItem }),
    slices: passedOrNot,
    results: [ifhg],
  }),
  LZJC: standard({
    name: '零值检测',
    family: 'Lzjc',
    enter: (lzItem): void => goto('olvuDetectionLzjcForm', { lzItem }),
    photos: ['imgUrl'],
    slices: passedOrNot,
    results: [ifhg],
  }),
  YHMDJC: standard({
    name: '盐密检测',
    family: 'Ymjc',
    enter: (ymItem): void => goto('olvuDetectionYmjcForm', { ymItem }),
    slices: [],
    results: [['result', '检测结果']],
  }),
  ZSXJC: standard({
    name: '憎水性检测',
    family: 'Zsxjc',
    enter: (zsxItem): void => goto('olvuDetectionZsxjcForm', { zsxItem }),
    photos: ['imgUrl'],
    slices: [
      ['jxyxsl', '继续运行', green],
      ['gzyxsl', '须跟踪检测', orange],
      ['tcyxsl', '退出运行', red],
    ],
    results: [
      ['result', '检测结果', 'ZSX_RESULT'],
      ['yxjy', '运行建议', 'RUN_SUGGESTION'],
    ],
  }),
  ZXJC: standard({
    name: '走线检测',
    family: 'Zxjc',
    enter: (zxItem): void => goto('olvuDetectionZxjcForm', { zxItem }),
    photos: walkingPhotos,
    slices: passedOrNot,
    results: [ifhg],
  }),
}
export type StandardCode = keyof typeof standardKinds
export type StandardFamily = (typeof standardKinds)[StandardCode]['family']
type Family = 'Jddzcl' | 'Jkjc' | 'Hwjc' | 'Xgjc' | StandardFamily
export type KindCode = 'GPJDDZCL' | 'JKJC' | 'HWJC' | 'XGJC' | StandardCode

/** The kinds of detection by their codes: a problem's `xmCode`, a task's `kpiId`. */
export const kinds: Record<KindCode, DetectionKind> = {
  GPJDDZCL: {
    name: '接地电阻测量',
    open: fetched('/olvuDetectionClresistance/formForClresistance', item =>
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
    open: fetched('/detect/formForInfrared', item => goto('addInfrared', { item, type: '2' })),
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
    open: fetched('/detect/formForXRay', item => goto('addXRry', { item, type: '2' })),
    start: xgItem => goto('addXRry', { xgItem }),
    counted: '缺陷数',
    slices: [
      ['yjsl', 'Ⅰ级缺陷', blue],
      ['ejsl', 'Ⅱ级缺陷', orange],
      ['sjsl', 'Ⅲ级缺陷', red],
    ],
    results: resultList('Xgjc', ['conclusion', '检测结论', 'xray_result']),
  },
  ...standardKinds,
}
/** The kind of a code from a server; nothing for any other text, such as the id of a KPI. */
export const kindOf = (code = '') => (Object.hasOwn(kinds, code) ? kinds[code as KindCode] : undefined)
