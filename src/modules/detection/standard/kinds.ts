import type { DictItem } from '@/core/dicts'
import { loading } from '@/core/feedback'
import { httpBare } from '@/core/http'
import type { StandardCode } from '@/domain/detection/standardKinds'
import { densitiesOf } from '@/domain/detection/results'
import { detectionPlaces } from '@/domain/pick/lineTower'
import type { Condition } from '@/kit/filter/listFilter'
import { cleanNumber, nameRow, repeated } from '@/kit/form'
import { unlessLost } from '@/kit/load'
import { excavationValues, remarkTypes, saltValues, settlementValues } from './assumed'
import { checkItems, coded, detectDate, ifhg, insulatorModels, manager, required, place, sameTower } from './fields'
import type { Detail, StandardKind, StandardRecord } from './records'
import { passOrFail, runSuggestion, walkResult } from './rules'

/** The values by which a server sorts its list: the newest first, or by line and tower. Some servers number them. */
const numberedOrders = ['0', '1'] as const
const namedOrders = ['detectDateDesc', 'lineTower'] as const
const towerNo: Condition = { key: 'towerNo', label: '杆塔号', encode: 'escape' }
const passed: Condition = { key: 'ifhg', label: '是否合格', dict: 'IFHG' }
const joined = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' · ')
const basics = '基本信息'

/** The fields for a tower and the other circuit on it. */
const circuit = sameTower('isTtshStr')
/** The same for the tower-climbing check, whose records have the label of `isTtsh` under another name. */
const climbingCircuit = sameTower('isTtshName')

/** Asks what the server proposes for the tower, and puts it in place of what the user had entered. */
async function getMrData(record: StandardRecord) {
  const { lineId, towerId } = record
  const url = '/olvuDetectionYmjc/getMrValue'
  const { distance, startDate } = await loading(() =>
    httpBare<Pick<StandardRecord, 'distance' | 'startDate'>>({ method: 'post', url, params: { lineId, towerId } }),
  )
  if (record.towerId === towerId) Object.assign(record, { distance: distance || '', startDate: startDate || '' })
}

/**
 * A surface is known by its insulator and side, whatever a colleague writes beside it. Where a record has several of that
 * name, each goes by all that it says: a reading must not get to another string.
 */
function nameSurfaces({ details = [] }: StandardRecord) {
  const names = details.map(({ jyzType, detecSide }) => `${jyzType} ${detecSide}`)
  const isAlone = (name: string) => names.filter(other => other === name).length === 1
  for (const [at, name] of names.entries()) if (isAlone(name)) nameRow(details[at], name)
}

/** The fields for the line, the tower at which the walk begins, and the one at which it ends. */
function stretch() {
  /** The towers of the chosen line: both fields offer them, and one request is enough. */
  const allTowerList = new Map<string, DictItem[]>()
  async function towers(lineId: string) {
    if (!allTowerList.get(lineId)?.length) allTowerList.set(lineId, await detectionPlaces.towers(lineId))
    return allTowerList.get(lineId)
  }
  const source = { ...detectionPlaces, towers }
  // a line that is chosen again has its towers asked for anew
  const line = { empties: ['endTowerId', 'endTowerNo'] as const, changed: () => allTowerList.clear() }
  const beginning = place({ source, line, tower: { label: '起始杆塔' } })
  // grade and line are the same for both: only the third field is needed
  const [, , end] = place({ source, tower: { key: 'endTowerId', labelKey: 'endTowerNo', label: '终止杆塔' } })
  // in `place` a tower field empties `towerName`. The field for the last tower must not: it is the first tower's name
  return [...beginning, { ...end, empties: [] }]
}

/** The forms and lists of the standard kinds. */
export const standardForms: Record<StandardCode, StandardKind> = {
  CJGC: {
    parts: () => [
      { title: basics, fields: [...circuit.fields, detectDate, manager] },
      {
        title: '观测内容',
        fields: [required(coded('result', '观测结果', 'GC_RESULT')), ...settlementValues],
        photo: 'imgUrl',
      },
    ],
    openedWithTower: circuit.towerChosen,
    // "01" safe, "02" under control, "03" dangerous
    failed: record => record.result !== '01',
    result: record => record.resultStr,
    conditions: [towerNo, { key: 'result', label: '观测结果', dict: 'GC_RESULT' }],
    orderBy: numberedOrders,
  },
  DTJC: {
    parts: () => [
      { title: basics, fields: [...climbingCircuit.fields, detectDate, manager, ifhg] },
      // the code at the end selects the preset remarks that are offered for the item
      ...checkItems({ question: '是否异常', dict: 'OLVU_ISNORMAL', remarkType: remarkTypes.climbing }, [
        ['jdzz', '接地装置', '04'],
        ['gt', '杆塔', '01'],
        ['dxhd', '导线横担', '06'],
        ['dgj', '地线、光缆金具', '07'],
        ['ffss', '附属设施', '08'],
      ]),
    ],
    openedWithTower: climbingCircuit.towerChosen,
    ...passOrFail,
    conditions: [towerNo, passed],
    orderBy: numberedOrders,
  },
  JCJLMJKWJC: {
    parts: () => [
      { title: basics, fields: [...circuit.fields, detectDate, manager] },
      { title: '检测内容', fields: [ifhg, ...excavationValues], photo: 'imgUrl' },
    ],
    openedWithTower: circuit.towerChosen,
    ...passOrFail,
    conditions: [towerNo, passed],
    orderBy: numberedOrders,
  },
  LZJC: {
    parts: () => [
      { title: basics, fields: [...place(), detectDate, manager] },
      {
        title: '检测内容',
        fields: [
          required(coded('phase', '相别', 'OLVU_PHASE')),
          required({ key: 'jyzNum', label: '绝缘串序号', type: 'digit' }),
          ifhg,
          coded('isGood', '外观是否良好', 'IS_GOOD'),
        ],
        photo: 'imgUrl',
      },
    ],
    subject: ['phase', 'jyzNum'],
    ...passOrFail,
    conditions: [towerNo, passed],
    orderBy: namedOrders,
    rowText: record => joined(record.phaseStr, record.jyzNum && `第${record.jyzNum}串`),
  },
  YHMDJC: {
    parts: record => [
      {
        title: basics,
        fields: [
          ...place({
            tower: {
              empties: ['distance', 'startDate'],
              // another tower has other insulators; what was measured stays
              emptiesInRows: ({ details }) =>
                details && { details: details.map(detail => ({ ...detail, jyzType: '' })) },
              changed: getMrData,
            },
          }),
          detectDate,
          manager,
          required({
            key: 'distance',
            label: '统一爬距',
            missing: '所在污区统一爬距必填',
            type: 'number',
            clean: cleanNumber(),
            unit: 'mm/kV',
            placeholder: '请输入',
          }),
          required({ key: 'startDate', label: '积污起始', missing: '积污起始年月必填', date: { kind: 'month' } }),
        ],
      },
      {
        title: '检测内容',
        fields: [
          required(
            repeated<StandardRecord>({
              key: 'details',
              label: '检测内容',
              fresh: () => ({}),
              fields: [
                required<Detail>({
                  key: 'jyzType',
                  label: '绝缘子型号',
                  offers: async () =>
                    (await insulatorModels(record().towerId))?.map(({ name }) => ({ label: name, value: name })),
                }),
                required<Detail>({
                  key: 'detecSide',
                  labelKey: 'detecSideStr',
                  label: '测量面',
                  dict: 'DETEC_SIDE',
                  title: '', // the choices open without a title
                }),
                ...saltValues,
              ],
            }),
          ),
        ],
      },
    ],
    nameRows: nameSurfaces,
    openedWithTower: getMrData,
    // nobody knows these two by heart
    prepare: async record => record.towerId && !record.distance && !record.startDate && unlessLost(getMrData(record)),
    backAfterSave: true,
    conditions: [towerNo],
    orderBy: namedOrders,
    rowText({ details = [] }) {
      const types = new Set(details.map(({ jyzType }) => jyzType))
      return joined(...types, densitiesOf(details))
    },
    countsDetails: true,
  },
  ZSXJC: {
    parts: () => [
      { title: basics, fields: place({ tower: { empties: ['jyzxh', 'jyzcz'] } }) },
      {
        title: '检测内容',
        fields: [
          {
            key: 'jyzcz',
            labelKey: 'jyzxh',
            label: '绝缘子型号',
            offers: async ({ towerId }) =>
              (await insulatorModels(towerId))?.map(({ id, name }) => ({ label: name, value: id })),
          },
          required({ key: 'whdj', label: '污秽等级' }),
          required(coded('xb', '相别', 'OLVU_PHASE')),
          required({ key: 'jcwz', label: '检测位置' }),
          required({ key: 'wgjc', label: '外观检查' }),
          required(coded('csff', '测试方法', 'TEST_METHOD')),
          required({
            ...coded('result', '测试结果', 'ZSX_RESULT'),
            changed: record => Object.assign(record, runSuggestion(record.result)),
          }),
          required(coded('yxjy', '运行建议', 'RUN_SUGGESTION')),
          detectDate,
          required({ key: 'userName', label: '实施人员' }),
        ],
        photo: 'imgUrl',
      },
    ],
    subject: ['xb', 'jcwz'],
    // "01": the insulator stays in service, and need not be watched
    failed: record => record.yxjy !== '01',
    result: record => record.yxjyStr,
    conditions: [
      towerNo,
      { key: 'result', label: '测试结果', dict: 'ZSX_RESULT' },
      { key: 'yxjy', label: '运行建议', dict: 'RUN_SUGGESTION' },
    ],
    orderBy: namedOrders,
    rowText: record => joined(record.xbStr, record.jcwz, record.resultStr),
  },
  ZXJC: {
    formName: '走线检查',
    parts: () => [
      {
        title: basics,
        fields: [...stretch(), detectDate, manager, { ...ifhg, readonly: true, placeholder: '由下面的检查得出' }],
      },
      ...checkItems(
        {
          question: '有无异常',
          dict: 'ISNOMAL',
          remarkType: remarkTypes.walking,
          changed: record => Object.assign(record, walkResult(record)),
        },
        [
          ['jyz', '绝缘子', '05'],
          ['jj', '金具', '02'],
          ['ddx', '导、地线', '03'],
          ['qt', '其他', '09'],
        ],
      ),
    ],
    withoutNearby: true,
    subject: ['endTowerId'],
    ...passOrFail,
    conditions: [{ key: 'phase', label: '相别', dict: 'OLVU_PHASE', encode: 'escape' }, passed],
    orderBy: namedOrders,
  },
}
