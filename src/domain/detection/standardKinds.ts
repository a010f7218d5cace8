import { green, orange, passedOrNot, red, type ResultField, type ResultSlice } from './results'

const climbingPhotos = ['jdzzImgUrl', 'gtImgUrl', 'dxhdImgUrl', 'dgjImgUrl', 'ffssImgUrl'] as const
const walkingPhotos = ['jyzImgUrl', 'jjImgUrl', 'ddxImgUrl', 'qtImgUrl'] as const
export type PhotoKey = 'imgUrl' | (typeof climbingPhotos | typeof walkingPhotos)[number]

export interface StandardRow {
  name: string
  /** In the names of its requests and screens: `/olvuDetectionCjgc/form`, `olvuDetectionCjgcForm`, `detectCjgcList`. */
  family: string
  /** The photos of a record that go from the problem library into a defect report. */
  photos?: readonly PhotoKey[]
  /** The classes that its results are counted in; a kind without classes shows only how many records it has. */
  slices: readonly ResultSlice[]
  /** The results in its statistics; the last is the verdict. */
  results: readonly ResultField[]
}

const ifhg = ['ifhg', '是否合格', 'IFHG'] as const
/**
 * The kinds whose requests and states have the same names but for `family`. This file loads with the home, as their
 * states follow from it; their forms and lists are in `modules/detection/standard/kinds.ts`.
 */
export const standardKinds = {
  CJGC: {
    name: '沉降观测',
    family: 'Cjgc',
    photos: ['imgUrl'],
    slices: [
      ['aqsl', '安全', green],
      ['kksl', '可控', orange],
      ['wxsl', '危险', red],
    ],
    results: [['result', '观测结果', 'GC_RESULT']],
  },
  DTJC: { name: '登塔检测', family: 'Dtjc', photos: climbingPhotos, slices: passedOrNot, results: [ifhg] },
  // from the problem library no photo of an excavation goes into the defect report; from the detection's form it does
  JCJLMJKWJC: { name: '开挖检测', family: 'Kwjc', slices: passedOrNot, results: [ifhg] },
  LZJC: { name: '零值检测', family: 'Lzjc', photos: ['imgUrl'], slices: passedOrNot, results: [ifhg] },
  YHMDJC: { name: '盐密检测', family: 'Ymjc', slices: [], results: [['result', '检测结果']] },
  ZSXJC: {
    name: '憎水性检测',
    family: 'Zsxjc',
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
  },
  ZXJC: { name: '走线检测', family: 'Zxjc', photos: walkingPhotos, slices: passedOrNot, results: [ifhg] },
} as const satisfies Record<string, StandardRow>
export type StandardCode = keyof typeof standardKinds
export type StandardFamily = (typeof standardKinds)[StandardCode]['family']

/** A state for each of them: `statesOfEach('detect', 'List', code => ...)` makes `detectCjgcList`, `detectDtjcList` ... */
export const statesOfEach = <Before extends string, After extends string, State>(
  before: Before,
  after: After,
  state: (code: StandardCode) => State,
) =>
  Object.fromEntries(
    Object.entries(standardKinds).map(([code, { family }]) => [before + family + after, state(code as StandardCode)]),
  ) as Record<`${Before}${StandardFamily}${After}`, State>
