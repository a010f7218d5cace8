/*
 * Answers the requests about grounding wires on a task sheet. A device collects mount cycles from
 * its packets, while a wire is the record a sheet keeps of one use of a device, matched by
 * groundwireNo. A wire without ccSign counts as still hanging, and that field drives the open
 * texts, the device check and the sheet's ischaichu. Saving and deleting change the stored wires
 * in place and must then call recount, or the sheet keeps an outdated ischaichu.
 */
import { getNowFormatDate } from '../../src/core/dates'
import type { Cycle, Wire, WireForm } from '@/modules/maintenance/wires/requests'
import { type Answers, no, page, yes } from '../answers'
import { signatures } from '../ledger/applications'
import { dict, part, type World } from '../world'
import { dayAt, openTexts, sheetOf, type StoredSheet } from './sheets'

/** Grounding wires and security lines: the devices with their packets, and the records of a sheet. */
const phases = dict('A:A相', 'B:B相', 'C:C相')

/**
 * Cycles run newest first, since the handlers take cycles[0] as the current one. up() builds a new
 * object on each call, so closing the cycle of JDX-001 leaves BAX-001 untouched.
 */
const devices = part(() => {
  const up = (): Cycle[] => [{ mountTime: dayAt(0, '00:05') }]
  const earlier = [1, 2, 3, 4, 5].map(ago => ({ mountTime: dayAt(-ago, '08:30'), disMountTime: dayAt(-ago, '16:10') }))
  return [
    { jdxCode: 'JDX-001', gpsType: '3', actualGpsType: '3', cycles: up() },
    // its packet has not come through
    { jdxCode: 'JDX-002', gpsType: '3', actualGpsType: '3', cycles: [] as Cycle[] },
    { jdxCode: 'JDX-003', gpsType: '3', actualGpsType: '1', cycles: [] as Cycle[] },
    { jdxCode: 'BAX-001', gpsType: '4', actualGpsType: '4', cycles: [...up(), ...earlier] },
  ]
})
const deviceOf = (world: World, code?: string) => devices(world).find(({ jdxCode }) => jdxCode === code)

/**
 * Both samples carry ccSign, so they keep no device occupied. days and towerNo are taken out
 * before the spread and only feed other fields: wire-1 with days -1 was put up yesterday at 08:30
 * and gets towerId l-tq-021.
 */
export const wires = part(() =>
  [
    { id: 'wire-1', rwdId: 'rwd-work', days: -1, lineId: 'l-tq', lineName: '500kV泰泉I线', towerNo: '021' },
    { id: 'wire-2', rwdId: 'rwd-ended', days: -6, lineId: 'l-qd', lineName: '220kV泉东线', towerNo: '045' },
  ].map(({ days, towerNo, ...known }): Wire => ({
    ...known,
    gpsType: '3',
    actualGpsType: '3',
    mountStatus: '3',
    groundwireNo: 'JDX-007',
    towerId: `${known.lineId}-${towerNo}`,
    groundwireLocation: `${known.lineId}-${towerNo}`,
    groundwireLocationName: towerNo,
    phase: 'A',
    phaseName: 'A相',
    installPerson: '马林',
    installContent: '8时35分电话汇报吴军',
    azDate: dayAt(days, '08:35'),
    insrallDate: dayAt(days, '08:30'),
    demolitionPerson: '赵磊',
    demolitionContent: '16时05分当面汇报吴军',
    ccDate: dayAt(days, '16:05'),
    demolitionDate: dayAt(days, '16:00'),
    ...Object.fromEntries(['picPath', 'azSign', 'downPicPath', 'ccSign'].map(key => [key, '/qav/img/photo.jpg'])),
  })),
)
const onSheet = (world: World, rwdId: string | undefined, gpsType: string) =>
  wires(world).filter(wire => wire.rwdId === rwdId && wire.gpsType === gpsType)
const hanging = (world: World, code?: string) => wires(world).find(wire => wire.groundwireNo === code && !wire.ccSign)

/**
 * Only type 3 wires count, and every() is true for an empty list, so a sheet whose last such wire
 * is deleted gets ischaichu true.
 */
function recount(world: World, rwdId?: string) {
  const sheet = sheetOf(world, rwdId)
  if (sheet) sheet.ischaichu = onSheet(world, rwdId, '3').every(wire => wire.ccSign)
}
openTexts.push((world, sheet) =>
  onSheet(world, sheet.id, '4')
    .filter(wire => !wire.ccSign)
    .map(wire => ({ pageType: '06', id: wire.id!, rwdId: sheet.id, form: 'workJdxForm' })),
)

const lineName = (world: World, id?: string) => world.lines.find(line => line.id === id)?.name
const blank = (world: World, sheet: StoredSheet, gpsType: string): Wire => ({
  rwdId: sheet.id,
  gpsType,
  rwdLineIds: sheet.lineIds.join(','),
  rwdLineNames: sheet.lineIds.map(id => lineName(world, id)).join(','),
})
function offered(world: World, sheet: StoredSheet, gpsType: string) {
  const [lineId] = sheet.lineIds
  // the sheet's name ends with its towers, as in "021-024号": the first is proposed
  const tower = world.tower(`${lineId}-${/(\d{3})(?:-\d+)?号$/.exec(sheet.equipName ?? '')?.[1]}`)
  // Only type 3 gets a proposed place; otherwise place is false, and spreading false adds no
  // fields.
  const place = gpsType === '3' && { lineId, towerId: tower?.id, towerName: tower?.towerNo }
  return devices(world).flatMap(device =>
    device.gpsType === gpsType ? { jdxCode: device.jdxCode, gpsType, ...place } : [],
  )
}

/**
 * Keyed by the mountStatus of a save: 2 puts a wire up, and anything else is checked as taking one
 * down, which needs the id of the stored wire.
 */
const required = {
  2: ['groundwireNo', 'groundwireLocation', 'phase', 'installPerson', 'azSign', 'insrallDate'],
  3: ['id', 'demolitionPerson', 'ccSign', 'demolitionDate'],
}

export const answers: Answers = {
  'POST /jxWorkTask/workJdxList': ({ rwdId, gpsType, pageNo, pageSize }, world) =>
    sheetOf(world, rwdId) ? page(onSheet(world, rwdId, gpsType).toReversed(), pageNo, pageSize) : no('任务单不存在'),
  'POST /jxWorkTask/deleteJdx'({ id }, world) {
    const at = wires(world).findIndex(wire => wire.id === id)
    if (at < 0) return no('记录不存在')
    // The argument is evaluated first, so the wire is already gone when recount looks at its
    // sheet.
    recount(world, wires(world).splice(at, 1)[0].rwdId)
    return yes()
  },
  'POST /jxWorkTask/workJdxForm'({ id, rwdId, gpsType, userId }, world) {
    const sheet = sheetOf(world, rwdId)
    const wire = wires(world).find(one => one.id === id)
    if (!sheet || (id && !wire)) return no('记录不存在')
    return yes({
      workTaskListGroundwire: { ...blank(world, sheet, gpsType), ...wire },
      phaseList: phases,
      signPath: signatures(world).get(userId),
      jdxList: offered(world, sheet, gpsType),
      newestPacketHisList: deviceOf(world, wire?.groundwireNo)?.cycles.slice(0, 6),
    } satisfies WireForm)
  },
  'POST /jxWorkTask/findNewestPacketHisList'({ jdxCode }, world) {
    const device = deviceOf(world, jdxCode)
    return device ? yes(device.cycles.slice(0, 6)) : no('设备不存在')
  },
  'POST /jxWorkTask/getWorkJdxByTowerJdxRwd'({ userId: _user, id: _id, ...asked }, world) {
    const device = deviceOf(world, asked.groundwireNo)
    if (!device) return no('设备不存在')
    const mounted = hanging(world, device.jdxCode)
    // A wire hanging on the asking sheet is handed back as stored. This must come before the
    // refusal below, which is meant for wires of other sheets.
    if (mounted?.rwdId === asked.rwdId) return yes(mounted)
    const wire: Wire = { ...asked, lineName: lineName(world, asked.lineId), actualGpsType: device.actualGpsType }
    if (mounted) return { ...no('该设备在其他任务单中尚未拆除'), t: { ...wire, mountStatus: '1' } }
    if (device.actualGpsType === '1') return yes({ ...wire, mountStatus: '2', opType: 1 })
    const [last] = device.cycles
    // Only an open newest cycle gives a mounting time. JDX-001 gets today's 00:05 and status 2,
    // JDX-002 has no cycles and gets status 1, and a type 4 device gets 2 even without a packet.
    const insrallDate = last && !last.disMountTime ? last.mountTime : undefined
    return yes({ ...wire, insrallDate, mountStatus: insrallDate || device.gpsType === '4' ? '2' : '1' })
  },
  'POST /jxWorkTask/simulateSendGpsPacket'(_asked, world, { json }) {
    const device = deviceOf(world, json.jdxCode)
    if (!device) return no('设备不存在')
    const now = getNowFormatDate()
    if (json.mountStatus === 1) device.cycles.unshift({ mountTime: now })
    else if (!device.cycles.length) return no('该设备尚未挂载')
    else {
      device.cycles[0].disMountTime = now
      // With no hanging wire the time lands on a throwaway object, and only the device changes.
      Object.assign(hanging(world, device.jdxCode) ?? {}, { demolitionDate: now })
    }
    return yes()
  },
  'POST /jxWorkTask/workJdxSave'({ userId, opType: _op, ...sent }, world) {
    const mounting = sent.mountStatus === '2'
    if (sheetOf(world, sent.rwdId)?.groupLeder !== userId) return no('只有小组负责人可以保存')
    if (required[mounting ? 2 : 3].some(member => !sent[member])) return no('保存失败，信息不完整')
    const device = deviceOf(world, sent.groundwireNo)
    if (mounting) {
      const phaseName = phases.find(({ value }) => value === sent.phase)?.label
      // The members after the spread win over what was sent. Without a ccSign the new wire now
      // counts as hanging.
      wires(world).push({
        ...sent,
        id: world.newId(),
        phaseName,
        actualGpsType: device?.actualGpsType,
        mountStatus: '3',
      })
    } else {
      const wire = wires(world).find(({ id }) => id === sent.id)
      if (!wire) return no('记录不存在')
      Object.assign(wire, sent)
      // A time already reported by a packet stays; the form's date only fills an empty one.
      if (device?.cycles[0]) device.cycles[0].disMountTime ??= sent.demolitionDate
    }
    recount(world, sent.rwdId)
    return yes()
  },
}
