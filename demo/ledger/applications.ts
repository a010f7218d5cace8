/*
 * Changes equipment records by approval and keeps a trail of what was stopped or replaced.
 * Features register their ledgers with `addLedger`; `prepare` drafts an application, `save` files
 * it and later takes the decision, and `carryOut` then alters the ledger. Until approval the new
 * values wait as JSON text in `filed`, and the ledger stays as it was. Stops and replacements run
 * through `takeOut`, which also writes to `baseChanges`. Signatures are kept per user and can
 * settle an entry of the home screen's pending list.
 */
import { applyStates, listTypes, merge, mode } from '../../src/modules/ledger/applications/changes'
import type { Application } from '../../src/modules/ledger/applications/flow'
import { type Answers, type Handler, no, page, yes } from '../answers'
import { pendingSignatures } from '../home/home'
import { addMenus } from '../menus'
import { businessStates } from '../messages/messages'
import { within } from '../tasks/work'
import { dict, extendWorld, part, type World } from '../world'
import { fits } from './crossings'

addMenus('台账管理', 400, ['台账变动申请', 'dsjTzApplyList'])
// for those who apply: there they read why an application came back
addMenus('杆塔台账', 900, ['台账变动申请', 'dsjTzApplyList'])

// ---- the ledgers that applications change ------------------------------------------------------------------------

export type LedgerRow = Record<string, any> & { id: string; lineId: string }
/**
 * `label` is also the key by which `prepare` and `carryOut` find a ledger, so two kinds must not
 * share one. An application stores it as `applyTypeName`.
 */
interface Ledger {
  /** How the kind is called, its code when something is stopped or applied for, and the name of its table. */
  label: string
  code: string
  table: string
  /**
   * Must give the ledger's own array and not a copy, because `saveRecord` puts new records into
   * it.
   */
  rows(world: World): LedgerRow[]
  /** Where a record keeps its state ("在运", "停运"), when it is not its own member. */
  state?: (row: LedgerRow) => Record<string, any>
  applications?: boolean
  /** Runs after each change: what else knows these records. */
  changed?: (world: World) => void
}
export const ledgers: Ledger[] = []
/** Names a kind of equipment, which can then be stopped and replaced, and with `applications` changed by approval. */
export const addLedger = (ledger: Ledger) => void ledgers.push(ledger)

extendWorld(({ dictionaries, person }) => {
  person('u-liuyang')!.roles.push({ enname: 'yjzr', dataScope: '3' })
  // The list is taken from `ledgers` when this callback runs, so a kind registered later is
  // missing from the choices.
  dictionaries.SB_TYPE = ledgers
    .filter(ledger => ledger.applications)
    .map(({ code, label }) => ({ value: code, label }))
    .sort((a, b) => a.value.localeCompare(b.value))
  dictionaries.OPERATE_TYPE = dict('0:新增', '2:修改', '3:更换', '4:停运')
  dictionaries.APPLY_STATE = [
    { value: applyStates.running, label: '审批中' },
    { value: applyStates.passed, label: '已通过' },
    { value: applyStates.rejected, label: '已驳回' },
    { value: applyStates.withdrawn, label: '已撤回' },
  ]
})

const two = (value: number) => String(value).padStart(2, '0')
/**
 * Local time to the minute, padded with zeros, so that texts sort by time.
 */
const now = () => {
  const at = new Date()
  const day = [at.getFullYear(), two(at.getMonth() + 1), two(at.getDate())].join('-')
  return `${day} ${two(at.getHours())}:${two(at.getMinutes())}`
}

/** A stop or a replacement that has happened. */
export interface BaseChange {
  id: string
  lineId: string
  /**
   * "02" is a replacement and "03" a stop. After a stop `beforeSb` and `afterSb` hold the same id;
   * after a replacement `afterSb` is the new record's.
   */
  changeType: '02' | '03'
  changeTypeStr: string
  changeDate: string
  /** "1" in force, "2" withdrawn. */
  changeState: string
  sbType: string
  sbTypeStr: string
  sbName: string
  towerNo: string
  beforeSb: string
  afterSb: string
}
export const baseChanges = part((): BaseChange[] => [
  {
    id: 'change-1',
    lineId: 'l-qd',
    changeType: '03',
    changeTypeStr: '停运',
    changeDate: '2026-05-12',
    changeState: '2',
    sbType: 'DSJ_BILEIQI',
    sbTypeStr: '避雷器',
    sbName: '013号塔避雷器',
    towerNo: '013',
    beforeSb: 'dsjBileiqi-l-qd-013',
    afterSb: 'dsjBileiqi-l-qd-013',
  },
])

/**
 * Gives the object that holds `sbState`, which may lie inside the record. Write to it and not to
 * the row, or a ledger with its own `state` keeps the old value.
 */
const stateOf = (ledger: Ledger, row: LedgerRow) => ledger.state?.(row) ?? row
const nameOf = (row: LedgerRow) => row.name ?? row.towerName ?? row.towerNo ?? ''
/**
 * A record at one tower gives its number; a stretch from 013 to 015 gives "013-015", and with one
 * end missing just the other.
 */
const towersOf = (row: LedgerRow) => row.towerNo ?? [row.startTowerNo, row.endTowerNo].filter(Boolean).join('-')

/**
 * Set the state through here, so that `changed` can tell whoever else knows the record.
 */
export function setState(world: World, ledger: Ledger, row: LedgerRow, sbState: '在运' | '停运') {
  stateOf(ledger, row).sbState = sbState
  ledger.changed?.(world)
}
/** Takes a record out of service, in favour of another one or without. */
export function takeOut(world: World, ledger: Ledger, row: LedgerRow, after?: LedgerRow) {
  setState(world, ledger, row, '停运')
  baseChanges(world).unshift({
    id: world.newId(),
    lineId: row.lineId,
    changeType: after ? '02' : '03',
    changeTypeStr: after ? '更换' : '停运',
    changeDate: now().slice(0, 10),
    changeState: '1',
    sbType: ledger.table,
    sbTypeStr: ledger.label,
    sbName: nameOf(row),
    towerNo: towersOf(row),
    beforeSb: row.id,
    afterSb: after?.id ?? row.id,
  })
}
/** Saves a record as a form sends it: a new one, a changed one, or one that replaces another. */
export function saveRecord(world: World, ledger: Ledger, { show: _, beforeId, ...values }: Record<string, any>) {
  const rows = ledger.rows(world)
  const known = rows.find(row => row.id === values.id)
  // Only a known id without `beforeId` means an edit. In all other cases a new record is made, and
  // its fresh id replaces any that was sent.
  if (known && !beforeId) return merge(known, values)
  const added = { ...values, id: world.newId() } as LedgerRow
  rows.unshift(added)
  setState(world, ledger, added, '在运')
  const before = rows.find(row => row.id === beforeId)
  // The new record must exist by now, since the trail of the old one names its id.
  if (before) takeOut(world, ledger, before, added)
}

// ---- applications --------------------------------------------------------------------------------------------------

interface Filed extends Application {
  id: string
  createId: string
  createName: string
  createDate: string
  /**
   * `assigneeId` is what `isInTab` looks for among decisions; steps without it belong to no one's
   * decided list.
   */
  history: { activityName: string; assigneeId?: string; assigneeName: string; endTime: string; comment: string }[]
}
const filed = part((): Filed[] => [
  {
    id: 'apply-1',
    procInsId: 'p-apply-1',
    applyId: 'l-qd-009',
    applyType: '08',
    applyTypeName: '杆塔',
    operateType: mode.modify,
    applyState: applyStates.running,
    qzdJson: JSON.stringify({ nominalHeight: '36' }),
    hzdJson: JSON.stringify({ nominalHeight: '39', dsjTower: { pylonModelId: 'p1-0-2' } }),
    lineName: '220kV泉东线',
    sbName: '220kV泉东线009号杆塔',
    userIds: 'u-liuyang',
    createId: 'u-wangfang',
    createName: '王芳',
    createDate: '2026-05-20 10:12',
    deptId: 'o-1',
    history: [{ activityName: '提交申请', assigneeName: '王芳', endTime: '2026-05-20 10:12', comment: '' }],
  },
])
const running = (one: Filed) => one.applyState === applyStates.running
/**
 * The list is split before the search, so `u-li` does not match `u-liwei`. Once an application is
 * decided or withdrawn, it waits for nobody.
 */
const waitsFor = (one: Filed, userId: string) => running(one) && !!one.userIds?.split(',').includes(userId)

/** What is other than before, also in a record inside the record (a tower's extension). */
function difference(before: Record<string, any>, after: object) {
  // Only keys of `after` are looked at, so a field the form leaves out does not count as removed.
  const changes: Record<string, unknown> = {}
  for (const [key, value] of Object.entries(after)) {
    if (typeof value !== 'object' || value === null) {
      // Compared as text, with null and undefined as empty: a form's "36" equals a stored 36, and
      // an empty field equals a missing one.
      if (String(value ?? '') !== String(before[key] ?? '')) changes[key] = value
    } else {
      const inner = difference(before[key] ?? {}, value)
      if (Object.keys(inner).length) changes[key] = inner
    }
  }
  return changes
}
/** The answer of a kind's `checkUpdate`: the application that would change the ledger as the record asks. */
export const prepare =
  (label: string): Handler =>
  (_asked, world, { json, user }) => {
    const ledger = ledgers.find(one => one.label === label)!
    const { show, ...record } = json
    // In a replacement the record on file is the old one, named by `beforeId`. For a new record
    // nothing is found, and `applyId` stays empty.
    const known = ledger.rows(world).find(row => row.id === (show === mode.replace ? record.beforeId : record.id))
    const asked = show === mode.stop ? { sbState: '停运' } : record
    // A change carries only the fields that differ, a stop only the new state, and anything else
    // the whole record.
    const after = show === mode.modify ? difference(known!, record) : asked
    if (show === mode.modify && !Object.keys(after).length) return no('没有修改任何内容，无需申请')
    // Nothing is filed yet: the draft goes back to the asker and becomes an application when it
    // arrives at `save`.
    return yes({
      applyId: known?.id ?? '',
      applyType: ledger.code,
      applyTypeName: label,
      operateType: show,
      qzdJson: JSON.stringify(known ?? {}),
      hzdJson: JSON.stringify(after),
      lineName: record.lineName ?? world.lines.find(line => line.id === record.lineId)?.name,
      sbName: nameOf(known ?? record),
      createId: user!.id,
      createName: user!.empName,
      deptId: user!.deptId,
    } satisfies Partial<Filed>)
  }

function carryOut(world: World, { applyTypeName, operateType, applyId, hzdJson }: Filed) {
  const ledger = ledgers.find(one => one.label === applyTypeName)!
  const record = ledger.rows(world).find(row => row.id === applyId)
  const after = JSON.parse(hzdJson!)
  if (operateType === mode.stop) takeOut(world, ledger, record!)
  else if (operateType === mode.modify) {
    // As only the differing fields are merged, changes made to other fields in the meantime
    // survive. `merge` does not pass through `setState`, hence the call to `changed` after it.
    merge(record!, after)
    ledger.changed?.(world)
  } else saveRecord(world, ledger, { ...after, id: '', beforeId: operateType === mode.replace ? applyId : '' })
}

/** Whether a tab of the list has an application: to decide, decided, or the user's own. */
function isInTab(application: Filed, tab: string, userId: string) {
  if (tab === listTypes.toDecide) return waitsFor(application, userId)
  // Any tab other than the two for deciding shows the user's own applications.
  if (tab !== listTypes.decided) return application.createId === userId
  return application.history.some(step => step.activityName === '审批' && step.assigneeId === userId)
}
/** What the server keeps as each user's own signature: whatever has come as one from his phone last. */
export const signatures = part(() => new Map<string, string>())

export const answers: Answers = {
  'POST /common/chooseUser': ({ roleEnnames }, world) => {
    const roles = roleEnnames.split(',')
    const people = world.people.filter(person => person.roles.some(role => roles.includes(role.enname)))
    return yes(people.map(({ id, empName }) => ({ id, name: empName })))
  },
  'POST /dsjTzApply/checkStatus': ({ applyId }, world) => ({
    status: filed(world).some(
      one => running(one) && one.applyId === applyId && ['3', '4'].includes(one.operateType ?? ''),
    )
      ? '1'
      : '0',
  }),
  'POST /dsjTzApply/save': (_asked, world, { json, user }) => {
    const known = filed(world).find(one => one.id === json.id)
    // A person named in `userIds` who sends a comment decides. Without one, a known application
    // can only be sent in again, and only by its creator.
    const decides = !!known && waitsFor(known, user!.id) && !!json.comment
    if (known && !decides && known.createId !== user!.id) return no('无权处理该申请')
    // The server's own members come after the sent ones, so a request cannot set its id, creator
    // or history.
    const one: Filed = known ?? { ...json, id: world.newId(), createId: user!.id, createDate: now(), history: [] }
    if (!known) filed(world).unshift(one)
    const step = { assigneeId: user!.id, assigneeName: user!.empName, endTime: now() }
    if (decides) {
      const { comment, infoFlowRemark = '', infoFlowImagePath } = json
      // Checked before anything changes, so a decision without a signature leaves the application
      // running.
      if (!infoFlowImagePath) return no('缺少签名')
      // Only `驳回` rejects; any other comment passes the application and carries it out at once.
      one.applyState = comment === '驳回' ? applyStates.rejected : applyStates.passed
      one.history.push({ activityName: '审批', ...step, comment: [comment, infoFlowRemark].filter(Boolean).join('：') })
      if (one.applyState === applyStates.passed) carryOut(world, one)
      return yes()
    }
    const { qzdJson, hzdJson, userIds } = json
    // Sending in again starts a new round with new values and new deciders. The history keeps the
    // earlier rounds.
    Object.assign(one, { qzdJson, hzdJson, userIds, applyState: applyStates.running, procInsId: `p-${one.id}` })
    one.history.push({ activityName: '提交申请', ...step, comment: '' })
    return yes()
  },
  'POST /dsjTzApply/list': (asked, world, { user }) => {
    const found = filed(world).filter(
      one =>
        isInTab(one, asked.listType, user!.id) &&
        fits(one, asked, 'applyType', 'applyState', 'operateType', 'deptId') &&
        (!asked.createName || one.createName.includes(decodeURI(asked.createName))) &&
        within(one.createDate, asked.beginCreateDate, asked.endCreateDate),
    )
    // The history stays out of the rows; the form's answer gives it for one application.
    const rows = found.map(({ history: _, ...one }) => ({
      ...one,
      needSigna: waitsFor(one as Filed, user!.id) ? 'need' : '',
    }))
    return page(rows, asked.pageNo, asked.pageSize)
  },
  'POST /dsjTzApply/form': ({ id }, world) =>
    yes({ histoicFlowList: filed(world).find(one => one.id === id)?.history }),
  'POST /dsjTzApply/backTask': ({ id }, world, { user }) => {
    const one = filed(world).find(other => other.id === id && other.createId === user!.id)
    if (!one || !running(one)) return no('该申请已审批，不能撤回')
    one.applyState = applyStates.withdrawn
    return yes()
  },
  'POST /dsjTzApply/deleteApply': ({ id }, world, { user }) => {
    // Finds the user's own application unless it is still running; that one has to be withdrawn or
    // decided first.
    const at = filed(world).findIndex(one => one.id === id && one.createId === user!.id && !running(one))
    if (at < 0) return no('审批中的申请不能删除')
    filed(world).splice(at, 1)
    return yes()
  },

  'POST /flowSign/getSignPath': ({ userId }, world) => ({ flag: signatures(world).get(userId) ?? '' }),
  'POST /flowSign/signSave': (_asked, world, { json, user }) => {
    const path = `/upload/sign/${world.newId()}.png`
    // The picture arrives as a data URL; the part after the comma is the base64 content.
    const content = Buffer.from(String(json.base64Str).split(',')[1], 'base64')
    world.uploads.set(path, { type: 'image/png', content })
    signatures(world).set(user!.id, path)
    const waiting = pendingSignatures(world)
    // A signature without a matching task is kept all the same. With one, the entry leaves the
    // pending list and its object's state becomes "2".
    const at = waiting.findIndex(one => one.taskId === json.taskId)
    if (at >= 0) {
      const [signed] = waiting.splice(at, 1)
      businessStates(world).set(signed.objId, '2')
    }
    return yes(path, '0')
  },
}
