import gcoord from 'gcoord'
import type { Tower } from '@/domain/towers/records'
import type { Field } from '@/kit/form'
import type { Section } from '@/kit/form/FormSections.vue'

type Cycle = `inspectcycle${'' | 'major'}${'' | 'shudi' | 'qunzhong'}`
type Kind = 'towerType' | 'pylonMaterial' | 'pylonModel' | 'towerLandform' | 'status'
type Measure = 'nominalHeight' | 'pylonHeight' | 'spanLength' | 'pylonWeight' | 'realHeight' | 'altitudeHeight'
type Other = 'assetOwner' | 'managerOrg' | 'assetProp' | 'pylonPmsid' | 'towerXzqy' | 'towerDistance' | 'descriptions'
/** A tower as the ledger's forms have it; `status` "1" is in service. */
export type LedgerTower = Partial<Tower & Record<Cycle | Kind | Measure | Other, string>>
/** Whether a tower is out of service, by itself or by its extension in the line ledger. */
export const isStopped = ({ status, dsjTower }: LedgerTower & { dsjTower?: { sbState?: string } } = {}) =>
  String(status) === '0' || dsjTower?.sbState === '停运'
type Key = keyof LedgerTower

const text = (key: Key, label: string) => ({ key, label })
const number = (key: Key, label: string, unit?: string) => ({ key, label, unit, type: 'number' as const })
const chosen = (key: Key, label: string, dict: string) => ({ key, label, dict })
/** How often each of those who look after a tower must visit it. */
const cycles = (
  [
    ['', '班组'],
    ['shudi', '属地'],
    ['qunzhong', '群众'],
  ] as const
).flatMap(([whose, name]) => [
  chosen(`inspectcycle${whose}`, `${name}专项周期`, 'inspectcycle'),
  chosen(`inspectcyclemajor${whose}`, `${name}专业周期`, 'inspectcyclemajor'),
])

/** The ledger has each place three times: whoever corrects the GPS position moves the tower on every map. */
function moveAlong(tower: LedgerTower) {
  const at: [number, number] = [Number(tower.jdgps), Number(tower.wdgps)]
  // a tower without a GPS position has its place on the maps all the same: half of one moves nothing
  if (!at.every(Boolean)) return
  const on = (datum: typeof gcoord.GCJ02 | typeof gcoord.BD09) =>
    gcoord.transform(at, gcoord.WGS84, datum).map(degrees => degrees.toFixed(6))
  const [longitudeGb, latitudeGb] = on(gcoord.GCJ02)
  const [longitudeBaidu, latitudeBaidu] = on(gcoord.BD09)
  Object.assign(tower, { longitudeGb, latitudeGb, longitudeBaidu, latitudeBaidu })
}

/** The sections of both tower forms. The arguments are the fields that each form has in its own way. */
export const towerSections = <R extends LedgerTower>({
  identity,
  state,
  assetProp,
}: {
  identity: Field<R>[]
  state: Field<R>[]
  assetProp: Field<R>
}): Section<R>[] => [
  {
    title: '基本信息',
    fields: [
      ...identity,
      chosen('towerType', '杆塔类别', 'TOWER_TYPE'),
      chosen('towerProp', '杆塔性质', 'TOWER_PROP'),
      chosen('pylonMaterial', '杆塔材质', 'PYLON_MATERIAL'),
      chosen('towerLandform', '地形地貌', 'TOWER_LANDFORM'),
      ...state,
    ],
  },
  {
    title: '结构参数',
    fields: [
      number('nominalHeight', '呼称高', 'm'),
      number('pylonHeight', '杆塔全高', 'm'),
      number('spanLength', '档距', 'm'),
      number('pylonWeight', '杆塔重量'),
      number('realHeight', '高程', 'm'),
      number('altitudeHeight', '海拔', 'm'),
    ],
  },
  { title: '巡视周期', fields: cycles },
  {
    title: '资产信息',
    fields: [
      chosen('assetOwner', '资产单位', 'ASSET_OWNER'),
      chosen('managerOrg', '运行单位', 'MANAGER_ORG'),
      assetProp,
    ],
  },
  {
    title: '位置',
    fields: [
      text('towerXzqy', '行政区域'),
      { ...number('jdgps', 'GPS经度'), changed: moveAlong },
      { ...number('wdgps', 'GPS纬度'), changed: moveAlong },
      number('longitudeGb', '国标经度'),
      number('latitudeGb', '国标纬度'),
      number('longitudeBaidu', '百度经度'),
      number('latitudeBaidu', '百度纬度'),
      number('towerDistance', '故障测距'),
    ],
  },
  { title: '说明', fields: [{ key: 'descriptions', label: '描述', type: 'area' }] },
]
