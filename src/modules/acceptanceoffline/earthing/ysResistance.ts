import { confirm } from '@/core/feedback'
import { goto, gotoDetail, returnTo } from '@/core/screens'
import { mine, newestFirst, resistances, stamps } from '@/domain/local/measurements'
import type { LocalTower } from '@/domain/local/towers'
import {
  type Earthing,
  earthingChecks,
  earthingInWords,
  earthingParts,
  earthingValues,
  earthingVerdicts,
  judgeEarthing,
  legs,
} from '@/domain/measure/earthing'
import { hasFailed, type Part, remarks, shown } from '@/domain/measure/measurement'
import { lineField } from '@/domain/measure/places'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { change, membersOf } from '@/kit/form/fields'
import { localDetail, localForm } from '../frame/localForm'
import { localList } from '../frame/localList'
import { anyTowerField, phone, pickNearTower, placeOf, towerOf } from '../frame/source'

type Resistance = Earthing & { towerName?: string }

const ofTower = (tower: LocalTower): Resistance => ({
  towerName: tower.tower_name,
  voltageGrade: tower.voltage_grade,
  design: tower.jd_dz ?? '',
  jjxs: tower.jjxs || '0',
  towerType: tower.towerProp ?? '',
  towerTypeStr: tower.towerPropStr || '未知',
})

const broughtByTower = ['design', 'jjxs', 'towerType', 'towerTypeStr'] as const
const tower = anyTowerField<Resistance>(ofTower, broughtByTower)
const parts: Part<Resistance>[] = [
  {
    title: '测量位置',
    fields: [
      {
        ...lineField<Resistance>(() => phone.lines(), broughtByTower),
        missing: '请选择杆塔！',
        // a new line empties the coefficient: its + and - buttons count from 0 until a tower brings one
        changed(record) {
          record.jjxs ||= '0'
        },
      },
      tower,
    ],
  },
  ...earthingParts({ key: 'towerTypeStr', label: '杆塔类型', placeholder: '自动带入', computed: r => r.towerTypeStr }),
  { title: '其他', fields: [remarks] },
]

export const ysResistance_addOfflineCtrl = () =>
  localForm<Resistance>({
    title: '新增接地电阻测量',
    draft: 'ysResistance_addOffline',
    fresh: { jjxs: '0' },
    parts: () => parts,
    checks: earthingChecks,
    async chooseNearTower(record) {
      const near = await pickNearTower()
      if (near) change(tower, record, placeOf(near))
    },
    judge: judgeEarthing,
    confirm: verdict => confirm('提示', `测量记录为${hasFailed(verdict) ? '不合格' : '合格'}，确定提交吗？`),
    rows(record, verdict) {
      const { id, account, user_id, dept_id: office_id } = stamps()
      const row = {
        voltage_grade: record.voltageGrade,
        line_name: record.lineName,
        tower_id: record.towerId,
        tower_name: record.towerName,
        tower_no: record.towerNo,
        examine_time: record.inspectionDate,
        tower_type: record.towerType,
        gaugeflag: verdict?.code,
        gaugeflagStr: verdict?.text,
        remarks: record.remarks ?? '',
      }
      return [resistances.insert({ id, account, user_id, office_id, ...row, ...earthingValues(record) })]
    },
    toList: () => returnTo('ysResistanceRecord_Offline'),
  })

const measured = legs.map(leg => `gauged${leg}` as const)
const converted = legs.map(leg => `gauged${leg}2` as const)

interface ResistanceRow extends Earthing {
  id: string
  /** The tower's name. The server expects it here, and the line's name in `supperLineName`. */
  isSameTowerName?: string
  deptId?: string
  examineTimeStart?: string
  gaugeflag?: string
  gaugeflagStr?: string
}
const loadData = async () =>
  (await resistances.all(mine(), newestFirst('examine_time'))).map((row): ResistanceRow => ({
    id: row.id,
    supperLineName: row.line_name,
    isSameTowerName: row.tower_name,
    towerId: row.tower_id,
    towerNo: row.tower_no,
    deptId: row.office_id,
    examineTimeStart: row.examine_time,
    towerType: row.tower_type,
    ...membersOf(row, ['design', ...measured, 'gaugeflag', 'gaugeflagStr', ...converted, 'jjxs', 'remarks']),
  }))

export const ysResistanceRecord_OfflineCtrl = () =>
  localList<ResistanceRow>({
    title: '接地电阻记录',
    rows: loadData,
    failed: row => row.gaugeflag === '1',
    look: row => ({
      title: nameOfTower({ lineName: row.supperLineName, towerNo: row.towerNo }),
      right: row.gaugeflagStr,
      lines: [...earthingInWords(row), spokenTime(row.examineTimeStart)],
    }),
    add: () => goto('ysResistance_addOffline'),
    gotoDetail: row => gotoDetail('ysResistanceRecord_OfflineDetail', row),
    remove: ({ id }) => [resistances.remove({ id })],
    url: '/olvuLineResistance/uploadResisRecord',
    body: olvuDetectionClresistanceList => ({ olvuDetectionClresistanceList }),
    kind: '1',
  })

const atLegs = (keys: readonly (keyof ResistanceRow)[], label: string) =>
  keys.map((key, at) => shown<ResistanceRow>(key, label + 'ABCD'[at], 'Ω'))

export const ysResistanceRecord_OfflineDetailCtrl = ({ item }: { item: ResistanceRow }) =>
  localDetail<ResistanceRow>({
    title: '接地电阻测量详情',
    load: async () => ({ ...item, towerTypeStr: (await towerOf(item.towerId))?.towerPropStr }),
    parts: () => [
      {
        title: '基本信息',
        fields: [
          shown('supperLineName', '线路名称'),
          shown('isSameTowerName', '杆塔名称'),
          shown('towerNo', '杆塔编号'),
          shown('towerTypeStr', '杆塔类型'),
          shown('design', '设计值', 'Ω'),
          shown('jjxs', '季节系数'),
          shown('examineTimeStart', '测量时间'),
          shown('remarks', '备注'),
        ],
      },
      { title: '实测值', fields: atLegs(measured, '接地电阻值'), folded: false },
      { title: '换算值', fields: atLegs(converted, '换算值'), folded: false },
    ],
    verdict: () => earthingVerdicts.byCode(item.gaugeflag),
  })
