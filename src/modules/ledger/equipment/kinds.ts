import type { Condition } from '@/kit/filter/listFilter'
import { type Field, yesNo } from '@/kit/form'
import type { Offered } from './menuData'
import { since } from '@/kit/dates/pickDate'

/** One piece of equipment of a line; it goes back to the server whole, with what the user changed. */
export interface Equipment {
  id?: string
  lineId?: string
  lineName?: string
  name?: string
  sbCode?: string
  /** Id in the asset management system, unique within a line. */
  pmsId?: string
  /** "在运" or "停运". */
  sbState?: string
  /** The tower that carries it. */
  towerId?: string
  towerNo?: string
  /** A conductor and a ground line have the first and the last tower of their stretch. */
  startTowerNo?: string
  endTowerNo?: string
  /** In a replacement, the record whose place it takes. */
  beforeId?: string
  tyDate?: string
  remarks?: string
  /** Its model. */
  sbxh?: string
  /** Its maker. */
  sccj?: string
  /** The unit that runs it; insulators name it under the second name. */
  ywdw?: string
  ywDw?: string
  /** The team that looks after it. */
  whBz?: string
  /** Of a conductor: how many wires its bundle has. */
  fls?: string
  /** Its length. */
  cd?: string
  /** How many there are. */
  sl?: string
  /** Its material. */
  cz?: string
  /** Of an insulator: how many discs it has. */
  ps?: string
  /** "是" when it is looked after for another owner. */
  ifDw?: string
  /** "是" when it is insulated. */
  isJy?: string
  /** Of a monitoring device. */
  deviceTypeStr?: string
  platformStr?: string
  installTime?: string
}

type Detail = Field<Equipment>

/** Where it is, in tower numbers. */
export const towersOf = ({ towerNo, startTowerNo, endTowerNo }: Equipment) =>
  towerNo || [startTowerNo, endTowerNo].filter(Boolean).join(' — ')

/** A kind of equipment. All kinds share one list and one form, which read here what is special. */
export interface Kind {
  label: string
  /** The context's member that keeps the search conditions between visits. */
  kept: `${string}SearchData`
  filter: Offered[]
  /** The server's code for the kind, sent when such equipment is stopped. A kind without a code is only looked at. */
  code?: string
  /** Its records can be changed by application. */
  applications?: boolean
  /** What the form says when an application is with the server, if not the usual. */
  submitted?: string
  /** Such equipment hangs between two towers, not at one. */
  stretch?: boolean
  /** A record without a name cannot be saved. */
  nameRequired?: boolean
  /** Where the answer of the form request has the record, when not under the entity's name. */
  record?: 'device'
  /** Names a record that the user has not named. */
  named?: (record: Equipment) => string
  /** What its form asks beside name, codes, towers, state and date. */
  details: Detail[]
}

// each list of the server decodes its conditions in a way of its own
type Encode = Condition['encode']
const byName = (encode?: Encode): Condition => ({ key: 'name', label: '设备名称', encode })
const byCode = (encode?: Encode): Condition => ({ key: 'sbCode', label: '设备编码', encode })
const byUnit = (key = 'ywdw', encode?: Encode): Condition => ({ key, label: '运维单位', encode })
const byTower = (encode: Encode): Condition => ({ key: 'towerNo', label: '杆塔编号', encode })
const byTeam: Condition = { key: 'whBz', label: '维护班组' }
const between = (label: string, ...keys: [from: string, to: string]): Condition[] =>
  keys.map((key, index) => ({ key, label: label + '起止'[index], date: since(2006), sticky: true }))
const inUse = between('投运日期', 'beginTyDate', 'endTyDate')
const byState: Offered = { key: 'sbState', label: '设备状态', encode: 'uri', from: 'sbStates' }

/** The search conditions of accessories and arresters. A reset sets the state to "在运", in service. */
const accessoryConditions: Offered[] = [
  byName('uri'),
  byCode('uri'),
  byUnit('ywdw', 'uri'),
  byTower('uri'),
  ...inUse,
  { ...byState, cleared: '在运' },
]

const number = (key: keyof Equipment, label: string, unit?: string): Detail => ({ key, label, type: 'number', unit })
const model: Detail = { key: 'sbxh', label: '设备型号' }
const maker: Detail = { key: 'sccj', label: '生产厂家' }
const unit = (key: 'ywdw' | 'ywDw' = 'ywdw'): Detail => ({ key, label: '运维单位' })
const team: Detail = { key: 'whBz', label: '维护班组' }

/** The kinds under the server's names: the requests of "Daoxian" are "/dsjDaoxian/listForDsjDaoxian" and the like. */
export const kinds = {
  Daoxian: {
    label: '导线',
    kept: 'daoxianSearchData',
    filter: [byName('escape'), byCode(), byTeam, ...inUse, byState],
    code: '01',
    applications: true,
    stretch: true,
    named: ({ lineName = '', startTowerNo, endTowerNo }) => `${lineName}${startTowerNo}-${endTowerNo}导线`,
    details: [team, model, maker, number('fls', '分裂数'), number('cd', '长度', 'km'), yesNo('ifDw', '是否代维')],
  },
  GroundLine: {
    label: '地线',
    kept: 'groundLineSearchData',
    filter: [byName('escape'), byCode(), byTeam, ...inUse, byState],
    code: '02',
    applications: true,
    submitted: '保存成功',
    stretch: true,
    details: [team, model, maker, number('cd', '长度', 'km'), yesNo('isJy', '是否绝缘')],
  },
  Hardware: {
    label: '金具',
    kept: 'hardwareSearchData',
    filter: [byName('uri'), byTower('escape'), byCode(), byUnit(), ...inUse, byState],
    code: '03',
    applications: true,
    nameRequired: true,
    details: [unit(), model, maker, number('sl', '数量')],
  },
  Insulator: {
    label: '绝缘子',
    kept: 'insulatorSearchData',
    filter: [byTower('escape'), byCode(), byUnit('ywDw'), ...inUse, byState],
    code: '04',
    applications: true,
    details: [unit('ywDw'), model, maker, { key: 'cz', label: '材质' }, number('ps', '片数')],
  },
  LineAssesso: {
    label: '附属设施',
    kept: 'lineAccessSearchData',
    filter: accessoryConditions,
    code: '05',
    details: [unit(), model, maker],
  },
  Bileiqi: {
    label: '避雷器',
    kept: 'bileiqiSearchData',
    filter: accessoryConditions,
    code: '06',
    details: [unit(), model, maker, yesNo('ifDw', '是否代维')],
  },
  OnlineMonitor: {
    label: '在线监测',
    record: 'device',
    kept: 'onlineMonitorSearchData',
    filter: [
      byTower('escape'),
      byName(),
      { key: 'deviceType', label: '装置类型', from: 'deviceTypeList' },
      { key: 'platform', label: '监测平台', from: 'platformList' },
      ...between('安装日期', 'beginInstallTime', 'endInstallTime'),
    ],
    details: [
      { key: 'deviceTypeStr', label: '装置类型' },
      { key: 'platformStr', label: '监测平台' },
      { key: 'installTime', label: '安装日期' },
      maker,
    ],
  },
} satisfies Record<string, Kind>
export type KindName = keyof typeof kinds
type Kept = (typeof kinds)[KindName]['kept']
declare module '@/core/context' {
  interface Context extends Partial<Record<Kept, Record<string, string>>> {}
}

/** The form for what the server calls "杆塔" or "导线"; nothing for a kind of equipment that `accepts` turns down. */
export function formOf(label: string | undefined, accepts: (kind: Kind) => unknown) {
  if (label === '杆塔') return 'towerTaiZhangForm'
  const names = Object.keys(kinds) as KindName[]
  const name = names.find(kind => kinds[kind].label === label && accepts(kinds[kind]))
  return name && (`${name}Form` as const)
}
