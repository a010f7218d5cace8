/*
 * Builds the equipment ledgers from one table of kinds and gives each kind the same set of
 * requests under its own name. The rows are made from the towers of each line and then searched,
 * edited and deleted in place. A kind with a code is also registered as a ledger while the module
 * loads, which is how the change requests find its rows by table name. Those requests list the
 * changes made to equipment and can take one back, which restores the old piece and removes its
 * replacement.
 */
import { addLedger, baseChanges, ledgers, type LedgerRow, prepare, saveRecord, setState } from './applications'
import { type Answers, type Handler, no, page, yes } from '../answers'
import { within } from '../tasks/work'
import { dict, part, teams, type Tower, type World } from '../world'
import { fits } from './crossings'

/**
 * A kind is described by data alone; a new one needs an entry in `kinds` and no new handler.
 */
interface Kind {
  /**
   * Ends the name of each row and is what the change menu shows.
   */
  label: string
  /**
   * Must be "dsj" followed by a capitalised word: the first three letters are cut off for
   * equipment codes, and the whole gives request paths, row ids and the table name.
   */
  entity: string
  /** A kind without one can only be looked at. */
  code?: string
  /**
   * Adds the `checkUpdate` request; without it the spread in `answersOf` adds nothing.
   */
  applications?: boolean
  /** How many towers lie between two pieces, or how many a piece spans. */
  each: number
  /**
   * Such a piece runs from one tower to another and has `startTowerNo` and `endTowerNo` in place
   * of `towerId` and `towerNo`.
   */
  stretch?: boolean
  /**
   * Spread last into the row, so it can replace a common field. The index counts the pieces of one
   * line, not its towers.
   */
  details: (tower: Tower, index: number) => Record<string, string>
}
/**
 * Goes round the three makers: index 4 gives 4 % 3 = 1, the second.
 */
const maker = (index: number) => ['泉城电力金具厂', '岱东电瓷有限公司', '齐鲁线缆股份有限公司'][index % 3]
const monitors = {
  types: dict('1:图像监测', '2:微气象监测', '3:覆冰监测'),
  platforms: dict('1:输电全景平台', '2:i1平台'),
}

const kinds: Kind[] = [
  {
    label: '导线',
    entity: 'dsjDaoxian',
    code: '01',
    applications: true,
    each: 30,
    stretch: true,
    details: () => ({ sbxh: 'JL/G1A-400/35', fls: '4', cd: '11.4', ifDw: '否', whBz: teams.first.name }),
  },
  {
    label: '地线',
    entity: 'dsjGroundLine',
    code: '02',
    applications: true,
    each: 40,
    stretch: true,
    details: () => ({ sbxh: 'JLB20A-150', cd: '15.2', isJy: '是', whBz: teams.first.name }),
  },
  {
    label: '金具',
    entity: 'dsjHardware',
    code: '03',
    applications: true,
    each: 6,
    details: (_tower, index) => ({ sbxh: ['XGU-5A', 'NY-400/35', 'FR-4'][index % 3], sl: '6', ywdw: '输电运检室' }),
  },
  {
    label: '绝缘子',
    entity: 'dsjInsulator',
    code: '04',
    applications: true,
    each: 4,
    details: () => ({ sbxh: 'FXBW-500/180', cz: '复合', ps: '1', ywDw: '输电运检室' }),
  },
  {
    label: '附属设施',
    entity: 'dsjLineAssesso',
    code: '05',
    each: 10,
    details: (_tower, index) => ({ sbxh: ['防鸟刺', '标示牌', '防坠落装置'][index % 3], ywdw: '输电运检室' }),
  },
  {
    label: '避雷器',
    entity: 'dsjBileiqi',
    code: '06',
    each: 12,
    details: () => ({ sbxh: 'YH20CX1-396/1050', ifDw: '否', ywdw: '输电运检室' }),
  },
  {
    label: '在线监测',
    entity: 'dsjOnlineMonitor',
    each: 25,
    // The index picks type and platform separately, so the pairs repeat after six pieces: index 4
    // gives type 1 and platform 0, counted from nought. The empty `tyDate` replaces the common
    // one, and `installTime` is the date that can be searched.
    details: (_tower, index) => {
      const [type, platform] = [monitors.types[index % 3], monitors.platforms[index % 2]]
      const names = { deviceTypeStr: type.label, platformStr: platform.label }
      return { deviceType: type.value, platform: platform.value, ...names, tyDate: '', installTime: '2021-04-12' }
    },
  },
]

/**
 * Numbering starts again on each line, so `pmsId` is unique within a line and not beyond it. The
 * first piece of dsjDaoxian gets "DA-1" and a code of "DAO", the voltage grade and "0001". The
 * date moves with the index over nine years: index 10 gives 2013-02-16.
 */
const makeRows = (world: World, { label, entity, each, stretch, details }: Kind): LedgerRow[] =>
  world.lines.flatMap(line =>
    line.towers
      .filter((_, at) => at % each === 0)
      .map((tower, index) => {
        // The end is `each` towers further on, but at most the last of the line. With 50 towers
        // and `each` 30, the tower of order 1 ends at the 31st, and that of order 31 at the 50th.
        // This needs orders that count from 1 along the line.
        const last = line.towers[Math.min(line.towers.length, tower.orders + each) - 1]
        return {
          id: `${entity}-${tower.id}`,
          lineId: line.id,
          lineName: line.name,
          name: stretch ? `${line.name}${tower.towerNo}-${last.towerNo}${label}` : `${tower.towerNo}号塔${label}`,
          sbCode: `${entity.slice(3, 6).toUpperCase()}${line.voltageGrade}${String(index + 1).padStart(4, '0')}`,
          pmsId: `${entity.slice(3, 5).toUpperCase()}-${index + 1}`,
          sbState: '在运',
          tyDate: `20${12 + (index % 9)}-0${1 + (index % 9)}-16`,
          sccj: maker(index),
          ...(stretch
            ? { startTowerNo: tower.towerNo, endTowerNo: last.towerNo }
            : { towerId: tower.id, towerNo: tower.towerNo }),
          ...details(tower, index),
        }
      }),
  )
/**
 * Deleting splices the arrays in this map, so it has to be the same map at each call for one
 * world.
 */
const tables = part(world => new Map(kinds.map(kind => [kind.entity, makeRows(world, kind)])))

/** Search texts come in one of two encodings, besides that of the form. */
const decoded = (text = '') => (text.includes('%u') ? unescape(text) : decodeURIComponent(text))
/**
 * An unknown line gives undefined rather than an object with empty fields.
 */
const asLine = (world: World, lineId: string) => {
  const line = world.lines.find(one => one.id === lineId)
  return line && { id: line.id, lineName: line.name }
}
const sbStates = ['在运', '停运']

/** Each kind has the same requests under its own name. */
function answersOf(kind: Kind): Answers {
  const { entity, label } = kind
  // For dsjHardware this makes the path "/dsjHardware/listForDsjHardware".
  const capital = entity[0].toUpperCase() + entity.slice(1)
  const rows = (world: World) => tables(world).get(entity)!
  // An underscore goes before each capital: dsjGroundLine becomes DSJ_GROUND_LINE. Changes store
  // this name as `sbType`.
  const table = entity.replace(/[A-Z]/g, '_$&').toUpperCase()
  const ledger = { ...kind, table, code: kind.code ?? '', rows }
  // Kinds that can only be looked at stay out of the ledgers, and so out of the menu of changes.
  if (kind.code) addLedger(ledger)

  // Whatever is not taken out by name here is treated as a text search on the field of that name.
  // `userId` is taken out for that reason: rows have no such field, and any value would empty the
  // list.
  const list: Handler = ({ pageNo, pageSize, userId: _, lineId, ...asked }, world, { user }) => {
    const { beginTyDate, endTyDate, beginInstallTime, endInstallTime, ...texts } = asked
    // Texts match anywhere in the field, and empty ones are passed over.
    const found = rows(world).filter(
      row =>
        row.lineId === lineId &&
        Object.entries(texts).every(([key, text]) => !text || String(row[key] ?? '').includes(decoded(text))) &&
        within(row.tyDate ?? '', beginTyDate, endTyDate) &&
        within(row.installTime ?? '', beginInstallTime, endInstallTime),
    )
    // a team's leader owns the equipment of its lines
    const line = world.lines.find(one => one.id === lineId)
    const owner = user!.roleEname === 'yjzzr' && user!.office.id === line?.officeId
    return { ...page(found, pageNo, pageSize), flag: owner ? '1' : '' }
  }
  // Serves three forms: with `beforeId` the successor of a piece, with `id` the piece itself, with
  // neither an empty one for the line.
  const form: Handler = ({ id, lineId, beforeId }, world) => {
    const known = rows(world).find(row => row.id === (beforeId || id))
    // An id that finds nothing is an error, while no id at all means a new piece.
    if ((id || beforeId) && !known) return no('设备不存在')
    const basCLine = asLine(world, known?.lineId ?? lineId)
    // A successor copies the old piece, but its id, codes and state are blanked, or saving would
    // hit the old row.
    return yes({
      [kind.code ? entity : 'device']: beforeId
        ? { ...known, id: '', sbCode: '', pmsId: '', sbState: '' }
        : (known ?? { lineId }),
      beforeSb: beforeId ? known : undefined,
      basCLine,
      lineList: world.lines.map(line => asLine(world, line.id)),
      towerList: world.lines
        .find(line => line.id === basCLine?.id)
        ?.towers.map(tower => ({ towerId: tower.id, towerNo: tower.towerNo })),
    })
  }
  const reading: Answers = {
    [`POST /${entity}/listFor${capital}`]: list,
    [`POST /${entity}/loadMenu`]: ({ lineId }, world) =>
      yes({
        basCLine: asLine(world, lineId),
        ...(kind.code ? { sbStates } : { deviceTypeList: monitors.types, platformList: monitors.platforms }),
      }),
    [`POST /${entity}/formFor${capital}`]: form,
  }
  // Ends here for a kind without a code, so that no request can save or delete its rows.
  if (!kind.code) return reading
  return {
    ...reading,
    // Counts within the line, where the numbers are meant to be unique.
    [`POST /${entity}/checkPmsRepeat`]: ({ pmsId, lineId }, world) => ({
      count: rows(world).filter(row => row.lineId === lineId && row.pmsId === pmsId).length,
    }),
    [`POST /${entity}/saveFor${capital}`]: (_asked, world, { json }) => {
      saveRecord(world, ledger, json)
      return yes()
    },
    [`POST /${entity}/deleteApply`]: ({ id }, world) => {
      const at = rows(world).findIndex(row => row.id === id)
      if (at < 0) return no('设备不存在')
      // Taken out of the stored array itself, so the next list is already without it.
      rows(world).splice(at, 1)
      return yes()
    },
    ...(kind.applications && { [`POST /${entity}/checkUpdate`]: prepare(label) }),
  }
}

const changes: Answers = {
  'POST /baseChange/listForBaseChange': (asked, world) => {
    const found = baseChanges(world).filter(
      change =>
        fits(change, asked, 'lineId', 'changeType', 'sbType', 'changeState') &&
        change.towerNo.includes(asked.towerNo ?? '') &&
        within(change.changeDate, asked.beginChangeDate, asked.endChangeDate),
    )
    // The label goes on copies; the stored changes keep just the code.
    const rows = found.map(one => ({ ...one, changeStateStr: one.changeState === '1' ? '已生效' : '已撤回' }))
    return page(rows, asked.pageNo, asked.pageSize)
  },
  'POST /baseChange/loadMenu': ({ lineId }, world) =>
    yes({
      basCLine: asLine(world, lineId),
      changeTypes: dict('02:更换', '03:停运'),
      sbTypes: ledgers.map(ledger => ({ label: ledger.label, value: ledger.table })),
      changeStates: dict('1:已生效', '2:已撤回'),
    }),
  'GET /baseChange/back': ({ id }, world) => {
    // Takes a change back once. A second try is told so, because the state is set to '2' before
    // the rows are touched.
    const change = baseChanges(world).find(one => one.id === id)
    const ledger = ledgers.find(one => one.table === change?.sbType)
    if (!change || !ledger || change.changeState === '2') return yes('该变更已撤回')
    const rows = ledger.rows(world)
    change.changeState = '2'
    const after = rows.findIndex(row => row.id === change.afterSb)
    // When both ids are the same, no second row was added. Removing it would take away the very
    // piece that is put back into service below.
    if (change.afterSb !== change.beforeSb && after >= 0) rows.splice(after, 1)
    const before = rows.find(row => row.id === change.beforeSb)!
    // Goes through the ledger because the state isn't in the same place for each: the tower ledger
    // keeps it in `dsjTower`.
    setState(world, ledger, before, '在运')
    return yes('撤回成功')
  },
}

/**
 * Running `answersOf` also registers the ledgers, so this line is needed for more than its result.
 */
export const answers: Answers = Object.assign({}, ...kinds.map(answersOf), changes)
