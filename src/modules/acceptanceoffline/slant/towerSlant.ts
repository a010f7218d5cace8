/*
 * Runs the three offline screens for the slant of a tower: a form that stores a measurement on the
 * phone, a list that shows and uploads what is stored, and a detail view. The form writes a row to
 * `slants`; `loadData` reads the rows back, adds the tower's names and renames the columns. The
 * list passes such a row on as `item`, so the detail screen reads only the tower anew. The three
 * rely on the same result codes, '1' for passed and '2' for failed.
 */
import { goto, gotoDetail, returnTo } from '@/core/screens'
import { mine, newestFirst, slants, stamps } from '@/domain/local/measurements'
import type { LocalTower } from '@/domain/local/towers'
import { remarks, shown, verdicts } from '@/domain/measure/measurement'
import { lineField } from '@/domain/measure/places'
import {
  judgeSlant,
  offsetRate,
  broughtByTower,
  type Slant,
  slantChecks,
  slantFields,
  slantOfTower,
  sumOffset,
} from '@/domain/measure/slant'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { exact } from '@/kit/form/decimals'
import { change } from '@/kit/form/fields'
import { localDetail, localForm } from '../frame/localForm'
import { localList } from '../frame/localList'
import { anyTowerField, phone, pickNearTower, placeOf, towerOf } from '../frame/source'

/**
 * Stays undefined for an unknown tower or a height that `exact` can't read, so that a missing
 * height is not taken for 0.
 */
const heightOf = (tower?: LocalTower) => exact(tower?.pylon_height)?.toFixed()
/**
 * Gives the fields of a slant that depend on the tower. A tower without a type gets an empty text,
 * which also replaces the type of a tower chosen before.
 */
const ofTower = (tower: LocalTower): Slant => ({
  ...slantOfTower(tower.towerProp, heightOf(tower)),
  towerTypeStr: tower.towerPropStr ?? '',
})

const placeholder = '请选择(必填)'
/**
 * Kept apart from `parts` because `chooseNearTower` needs this very field: a tower found nearby is
 * then entered through the same field as one picked by hand.
 */
const tower = anyTowerField<Slant>(ofTower, broughtByTower)
const parts = [
  {
    title: '测量位置',
    fields: [
      { ...lineField<Slant>(() => phone.lines(), broughtByTower), placeholder, missing: '请选择杆塔！' },
      { ...tower, placeholder },
      shown<Slant>('towerTypeStr', '杆塔类型'),
    ],
  },
  { title: '测量数据', fields: [...slantFields(phone, ['左右方向', '大小方向']), remarks] },
]

export const offline_addTowerSlantCtrl = () =>
  localForm<Slant>({
    title: '新增杆塔倾斜测量',
    draft: 'offline_addTowerSlant',
    // The fields don't depend on what has been entered, so one array serves every call.
    parts: () => parts,
    checks: slantChecks,
    // When no tower comes back from the choice, the form keeps the tower it had.
    async chooseNearTower(slant) {
      const near = await pickNearTower()
      if (near) change(tower, slant, placeOf(near))
    },
    judge: judgeSlant,
    // The total and the rate are computed from the slant at this point, not copied from a field of
    // the form, so the stored figures belong to the offsets stored beside them. Without a verdict
    // the result stays undefined.
    rows: (slant, verdict, time) => [
      slants.insert({
        ...stamps(time),
        line_id: slant.lineId,
        tower_id: slant.towerId,
        fornt_offset: slant.forntOffset,
        lateral_offset: slant.lateralOffset,
        total_offset: sumOffset(slant),
        lr_direction: slant.lrDirection,
        size_direction: slant.sizeDirection,
        offset_rate: offsetRate(slant),
        is_pour: slant.isPour,
        result: verdict?.code,
        remarks: slant.remarks ?? '',
      }),
    ],
    toList: () => returnTo('offline_towerSlantList'),
  })

/**
 * Looks up the towers of all rows at once. `Promise.all` keeps the order, so `towers[at]` belongs
 * to `rows[at]`, and the newest measurement stays first. A tower that is no longer on the phone
 * leaves the line name and number empty, but its measurement is still listed.
 */
async function loadData() {
  const rows = await slants.all(mine(), newestFirst())
  const towers = await Promise.all(rows.map(row => towerOf(row.tower_id)))
  return rows.map((row, at) => ({
    line_name: towers[at]?.line_name ?? '',
    tower_no: towers[at]?.tower_no ?? '',
    id: row.id,
    lineId: row.line_id,
    towerId: row.tower_id,
    forntOffsetStr: row.fornt_offset,
    lateralOffsetStr: row.lateral_offset,
    totalOffsetStr: row.total_offset,
    lrDirection: row.lr_direction,
    sizeDirection: row.size_direction,
    offsetRateStr: row.offset_rate,
    isPour: row.is_pour,
    result: row.result,
    createDateStr: row.create_date,
    remarks: row.remarks,
    user_id: row.user_id,
  }))
}
/**
 * Derived from `loadData`, so a field added there is at once known to the list and the detail
 * screen.
 */
type SlantRow = Awaited<ReturnType<typeof loadData>>[number]

export const offline_towerSlantListCtrl = () =>
  localList<SlantRow>({
    title: '杆塔倾斜记录',
    rows: loadData,
    failed: row => row.result === '2',
    // An empty tower name is replaced by a note that the tower is no longer on the phone; figures
    // that are missing show as a dash.
    look: row => ({
      title: nameOfTower({ lineName: row.line_name, towerNo: row.tower_no }) || '杆塔已不在本机',
      right: verdicts().byCode(row.result)?.text,
      lines: [
        `总偏移量 ${row.totalOffsetStr || '—'} mm`,
        `倾斜率 ${row.offsetRateStr || '—'}‰`,
        spokenTime(row.createDateStr),
      ],
    }),
    add: () => goto('offline_addTowerSlant'),
    gotoDetail: row => gotoDetail('offline_towerSlantDetail', row),
    // A slant is a single row, so its id is enough to delete it.
    remove: ({ id }) => [slants.remove({ id })],
    url: '/olvuTowerSlant/uploadTowerSlantRecord',
    // The rows go out under the field names given in `loadData`; renaming one there changes what
    // the server receives.
    body: towerSlantList => ({ towerSlantList }),
    kind: '2',
  })

export function offline_towerSlantDetailCtrl({ item }: { item: SlantRow }) {
  // The item brings the line and number of its tower but neither type nor height, so these are
  // read again. Codes are turned into words here: '1' gives the first word of a pair, and any
  // other value, a missing one too, gives the second.
  async function load() {
    const tower = await towerOf(item.towerId)
    return {
      ...item,
      towerPropStr: tower?.towerPropStr,
      pylonHeight: heightOf(tower),
      lrDirection: item.lrDirection === '1' ? '左' : '右',
      sizeDirection: item.sizeDirection === '1' ? '大' : '小',
      isPour: item.isPour === '1' ? '是' : '否',
    }
  }
  return localDetail<Awaited<ReturnType<typeof load>>>({
    title: '杆塔倾斜测量详情',
    load,
    parts: () => [
      {
        title: '测量位置',
        fields: [
          shown('line_name', '线路名称'),
          shown('tower_no', '杆塔编号'),
          shown('towerPropStr', '杆塔类型'),
          shown('pylonHeight', '杆塔全高', 'm'),
        ],
      },
      {
        title: '测量数据',
        fields: [
          shown('lrDirection', '左右方向'),
          shown('forntOffsetStr', '正面偏移量', 'mm'),
          shown('sizeDirection', '大小方向'),
          shown('lateralOffsetStr', '侧面偏移量', 'mm'),
          shown('totalOffsetStr', '总偏移量', 'mm'),
          shown('offsetRateStr', '倾斜率', '‰'),
          shown('isPour', '是否内倾'),
          shown('createDateStr', '测量时间'),
          shown('remarks', '备注'),
        ],
      },
    ],
    // Asks the stored item for its code, so the verdict is the one reached when the measurement
    // was saved.
    verdict: () => verdicts().of(item.result === '1'),
  })
}
