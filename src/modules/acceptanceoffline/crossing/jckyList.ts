import { context } from '@/core/context'
import { goto, gotoDetail } from '@/core/screens'
import { crossings, mine, newestFirst, rangeReadings, sightReadings } from '@/domain/local/measurements'
import { angleField, type Crossing, noRule, storedVerdict } from '@/domain/measure/crossing'
import { shown } from '@/domain/measure/measurement'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import type { Field } from '@/kit/form/fields'
import { localDetail } from '../frame/localForm'
import { localList } from '../frame/localList'
import { labelsOf, towerOf } from '../frame/source'

async function loadData() {
  const rows = await crossings.all(mine(), newestFirst())
  const towers = await Promise.all(rows.map(row => towerOf(row.tower_id)))
  const types = ['VOLTAGE_GRADE', 'JCGL_KYW_TYPE', 'JCGL_KYW_LEVEL', 'JCGL_KYW_METHOD', 'JCGL_KYW_STATUS']
  const [grade, type, level, method, status] = await Promise.all(types.map(labelsOf))
  return rows.map((row, at) => ({
    id: row.id,
    lineId: row.line_id,
    towerId: row.tower_id,
    lineName: towers[at]?.line_name ?? '',
    towerNo: towers[at]?.tower_no ?? '',
    voltageGrade: towers[at]?.voltage_grade ?? '',
    kywType: row.kyw_type,
    kywLevel: row.kyw_level,
    kywName: row.kyw_name,
    kywMethod: row.kyw_method,
    jckyStatus: row.jcky_status,
    isSameTower: row.is_same_tower,
    supperLineName: row.supper_tower_linename,
    supperLineId: row.supper_tower_lineid,
    supperTowerNo: row.supper_tower_no,
    supperTowerId: row.supper_tower_id,
    kywGth: row.kyw_gth,
    remarks: row.remarks,
    sfsk: row.sfsk,
    deptId: row.dept_id,
    beginInspectionDate: row.create_date,
    type: row.cl_type,
    result: row.result,
    voltageGradeStr: grade(towers[at]?.voltage_grade),
    kywTypeStr: type(row.kyw_type),
    kywMethodStr: method(row.kyw_method),
    jckyStatusStr: status(row.jcky_status),
    kywLevelStr: level(row.kyw_level),
  }))
}
export type CrossingRow = Awaited<ReturnType<typeof loadData>>[number]

const byTheodolite = (row: CrossingRow) => row.type === '1'
const readingsTable = (row: CrossingRow) => (byTheodolite(row) ? sightReadings : rangeReadings)
/** "0" has failed. A crossing that was saved with an empty result counts as failed too. */
const verdictOf = ({ result }: CrossingRow) => storedVerdict(result === '' ? '0' : result) ?? noRule

const camelCase = (column: string) => column.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase())
/** The readings of a crossing, under the names by which the server takes them. */
async function readingsOf(row: CrossingRow) {
  const rows = await readingsTable(row).all({ jckyid: row.id })
  return rows.map(({ account: _, ...columns }): Crossing & { createDate?: string } =>
    Object.fromEntries(Object.entries(columns).map(([column, value]) => [camelCase(column), value])),
  )
}
async function uploadJckyRecod(jckyList: CrossingRow[]) {
  const readingsOfAll = async (rows: CrossingRow[]) => (await Promise.all(rows.map(readingsOf))).flat()
  return {
    jckyList,
    jckyRangingList: await readingsOfAll(jckyList.filter(byTheodolite)),
    jckyRecordList: await readingsOfAll(jckyList.filter(row => !byTheodolite(row))),
  }
}

export const offline_addJckyListCtrl = () =>
  localList<CrossingRow, { id?: string; jckyid?: string }>({
    title: '交叉跨越记录',
    rows: loadData,
    failed: row => verdictOf(row).code !== '1',
    look: row => ({
      title: nameOfTower(row) || '杆塔已不在本机',
      right: verdictOf(row).text,
      lines: [
        [row.kywTypeStr, row.kywLevelStr, row.kywName].filter(Boolean).join(' '),
        `${byTheodolite(row) ? '经纬仪' : '测距仪'} ${spokenTime(row.beginInspectionDate)}`,
      ],
    }),
    add: () => goto('offline_addJcky'),
    gotoDetail: row => gotoDetail('offline_jckyDetail', row),
    remove: row => [crossings.remove({ id: row.id }), readingsTable(row).remove({ jckyid: row.id })],
    url: '/detectionJcky/uploadJckyRecord',
    body: uploadJckyRecod,
    skipsDefectWarning: true,
    toastsRefusal: true,
    kind: '5',
    isListed: (row, listed) => [listed.jckyid, listed.id].includes(row.id),
  })

type Detail = Crossing & CrossingRow & { deptName?: string; surveydateStr?: string }
const place: Field<Detail>[] = [
  shown('voltageGradeStr', '电压等级'),
  shown('lineName', '线路名称'),
  shown('towerNo', '杆塔编号'),
  shown('deptName', '所属部门'),
]
const secondCircuit: Field<Detail>[] = [
  shown('isSameTowerName', '是否同塔'),
  shown('supperLineName', '同塔线路'),
  shown('supperTowerNo', '同塔杆塔'),
]
const crossed: Field<Detail>[] = [
  shown('kywTypeStr', '跨越物类型'),
  shown('kywLevelStr', '跨越物等级'),
  shown('kywName', '跨越物名称'),
  shown('kywGth', '跨越物杆塔号'),
  shown('kywMethodStr', '跨越方式'),
  shown('jckyStatusStr', '跨越状态'),
]
const theodoliteReadings: Field<Detail>[] = [
  shown('horDistancesm', '水平距离', 'm'),
  angleField(1),
  angleField(2),
  shown('jcDistance', '交跨距离', 'm'),
]
const rangefinderReadings: Field<Detail>[] = [
  shown('distancesm', '仪器距离', 'm'),
  shown('angle', '仪器角度', '°'),
  shown('ddjl', '导线对地最近距离', 'm'),
  shown('bkywgd', '被跨物高度', 'm'),
  shown('jkjj', '净空距离', 'm'),
  shown('surveywd', '测量温度', '℃'),
]
const closing: Field<Detail>[] = [shown('surveydateStr', '测量时间'), shown('remarks', '备注')]

export function offline_jckyDetailCtrl({ item }: { item: CrossingRow }) {
  const isByTheodolite = byTheodolite(item)
  const hasTwoCircuits = !isByTheodolite && String(item.isSameTower) === '1'
  return localDetail<Detail>({
    title: isByTheodolite ? '交叉跨越经纬仪详情' : '交叉跨越测距仪详情',
    async load() {
      const [readings] = await readingsOf(item)
      const more = { deptName: context.user.deptName, surveydateStr: readings?.createDate }
      return { ...readings, ...item, ...more, isSameTowerName: hasTwoCircuits ? '是' : '' }
    },
    parts: () => [
      { title: '测量位置', fields: hasTwoCircuits ? [...place, ...secondCircuit] : place },
      { title: '跨越物', fields: crossed },
      { title: '测量数据', fields: [...(isByTheodolite ? theodoliteReadings : rangefinderReadings), ...closing] },
    ],
    verdict: () => verdictOf(item),
  })
}
