import type { Context } from '@/core/context'
import type { Condition } from '@/kit/filter/listFilter'
import { type Field, yesNo } from '@/kit/form/fields'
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
  /** Model, maker, the unit that runs it (under either name), and the team that looks after it. */
  sbxh?: string
  sccj?: string
  ywdw?: string
  ywDw?: string
  whBz?: string
  /** By kind: wires in the bundle, length, count, material, discs. */
  fls?: string
  cd?: string
  sl?: string
  cz?: string
  ps?: string
  /** In words: looked after for another owner, and insulated. */
  ifDw?: string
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

declare module '@/core/context' {
  interface Context {
    bileiqiSearchData?: Record<string, string>
    daoxianSearchData?: Record<string, string>
    groundLineSearchData?: Record<string, string>
    hardwareSearchData?: Record<string, string>
    insulatorSearchData?: Record<string, string>
    lineAccessSearchData?: Record<string, string>
    onlineMonitorSearchData?: Record<string, string>
  }
}

export type KindName = 'conductor' | 'groundLine' | 'hardware' | 'insulator' | 'accessory' | 'arrester' | 'monitor'
type StateStem = 'Daoxian' | 'GroundLine' | 'Hardware' | 'Insulator' | 'LineAssesso' | 'Bileiqi' | 'OnlineMonitor'

/**
 * A kind of equipment. All kinds share one list and one form, which read here what is special: a new kind is a new row
 * in the table below.
 */
export interface Kind {
  label: string
  /** The server's name for it: its requests are "/dsjDaoxian/listForDsjDaoxian" and the like. */
  entity: `dsj${string}`
  list: `${StateStem}List`
  form: `${StateStem}Form`
  /** The context's member that keeps the search conditions between visits. */
  kept: keyof Context
  filter: Offered[]
  /** Its code when it is stopped. A kind without one can only be looked at. */
  code?: string
  /** It can be changed by application. */
  applications?: boolean
  /** What the form says when an application is with the server, if not the usual. */
  submitted?: string
  /** It hangs between two towers, not at one. */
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

/** Kinds without applications: the usual list is of what is in service. */
const inService: Offered[] = [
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

export const kinds: Record<KindName, Kind> = {
  conductor: {
    label: '导线',
    entity: 'dsjDaoxian',
    list: 'DaoxianList',
    form: 'DaoxianForm',
    kept: 'daoxianSearchData',
    filter: [byName('escape'), byCode(), byTeam, ...inUse, byState],
    code: '01',
    applications: true,
    stretch: true,
    named: ({ lineName = '', startTowerNo, endTowerNo }) => `${lineName}${startTowerNo}-${endTowerNo}导线`,
    details: [team, model, maker, number('fls', '分裂数'), number('cd', '长度', 'km'), yesNo('ifDw', '是否代维')],
  },
  groundLine: {
    label: '地线',
    entity: 'dsjGroundLine',
    list: 'GroundLineList',
    form: 'GroundLineForm',
    kept: 'groundLineSearchData',
    filter: [byName('escape'), byCode(), byTeam, ...inUse, byState],
    code: '02',
    applications: true,
    submitted: '保存成功',
    stretch: true,
    details: [team, model, maker, number('cd', '长度', 'km'), yesNo('isJy', '是否绝缘')],
  },
  hardware: {
    label: '金具',
    entity: 'dsjHardware',
    list: 'HardwareList',
    form: 'HardwareForm',
    kept: 'hardwareSearchData',
    filter: [byName('uri'), byTower('escape'), byCode(), byUnit(), ...inUse, byState],
    code: '03',
    applications: true,
    nameRequired: true,
    details: [unit(), model, maker, number('sl', '数量')],
  },
  insulator: {
    label: '绝缘子',
    entity: 'dsjInsulator',
    list: 'InsulatorList',
    form: 'InsulatorForm',
    kept: 'insulatorSearchData',
    filter: [byTower('escape'), byCode(), byUnit('ywDw'), ...inUse, byState],
    code: '04',
    applications: true,
    details: [unit('ywDw'), model, maker, { key: 'cz', label: '材质' }, number('ps', '片数')],
  },
  accessory: {
    label: '附属设施',
    entity: 'dsjLineAssesso',
    list: 'LineAssessoList',
    form: 'LineAssessoForm',
    kept: 'lineAccessSearchData',
    filter: inService,
    code: '05',
    details: [unit(), model, maker],
  },
  arrester: {
    label: '避雷器',
    entity: 'dsjBileiqi',
    list: 'BileiqiList',
    form: 'BileiqiForm',
    kept: 'bileiqiSearchData',
    filter: inService,
    code: '06',
    details: [unit(), model, maker, yesNo('ifDw', '是否代维')],
  },
  monitor: {
    label: '在线监测',
    entity: 'dsjOnlineMonitor',
    record: 'device',
    list: 'OnlineMonitorList',
    form: 'OnlineMonitorForm',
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
}

/** The form of the kind that the server names by its label, among the towers and the kinds that count. */
export const formOf = (label: string | undefined, counts: (kind: Kind) => unknown) =>
  label === '杆塔' ? 'towerTaiZhangForm' : Object.values(kinds).find(kind => kind.label === label && counts(kind))?.form
