/*
 * Keeps four kinds of control records for work sheets and answers requests to open, save,
 * photograph and sign them. The read and save factories make the handlers for each kind from the
 * table of kinds, and all of them share one list of stored records. Opening a new record stores
 * nothing; the first save does. Signatures are held beside the record, and one with role 01 stops
 * later saves from changing it.
 */
import type { ControlRecord, RecordPhoto } from '@/modules/maintenance/records/requests'
import { type Answers, type Handler, no, yes } from '../answers'
import { businessStates } from '../messages/messages'
import { part, type World } from '../world'
import { dayAt, membersOf, openTexts, sheetOf } from './sheets'

/** Lightning protection, accessory and X-ray records of a sheet, and their signatures. */
const kinds = {
  lightning: { signType: '01', pageType: '11', required: ['workDate'] },
  removal: { signType: '05', pageType: '09', required: ['runRodNum', 'demolitionDateStr', 'checkDateStr'] },
  installation: { signType: '06', pageType: '10', required: ['runRodNum', 'installDateStr', 'checkDateStr'] },
  xRay: { signType: '07', pageType: '08', required: ['runRodNum', 'scanDateStr', 'checkDateStr'] },
}
type Kind = keyof typeof kinds
interface Stored {
  kind: Kind
  record: ControlRecord
  signs: { signRole: string; name: string }[]
}

/**
 * Starts with one record of each kind, all on the sheet rwd-work.
 */
export const controlRecords = part((): Stored[] => {
  const [worked, checkDate] = [dayAt(-1, '10:20'), dayAt(-1, '11:00')]
  const photo = (id: string) => [{ id, photoName: 'photo.jpg', photoPath: '/img/photo.jpg' }]
  const spikes = { deviceType: '防鸟设施', deviceName: '防鸟刺', checkDate }
  const records: Record<Kind, ControlRecord> = {
    lightning: {
      workDate: worked,
      deviceType: '线路避雷器',
      deviceName: '带间隙避雷器',
      installLocation: '两边相',
      installNum: '2',
      workAttachmentPhotos: { '01': photo('p-1'), '02': photo('p-2') },
    },
    removal: { ...spikes, demolitionLocation: '中相横担', demolitionNum: '4', demolitionDate: worked },
    installation: {
      ...spikes,
      installLocation: '中相横担',
      installNum: '6',
      installDate: worked,
      workAttachmentPhotos: { '09': photo('p-3'), '10': photo('p-4') },
    },
    xRay: { scanLocation: 'A相耐张线夹', scanResult: '压接到位，未见缺陷', scanDate: worked, checkDate },
  }
  // The first name signs with role 01 and the other three with 02. Having a 01 signature, these
  // records are no longer changed by a save.
  return (Object.keys(records) as Kind[]).map(kind => ({
    kind,
    record: { id: `${kind}-1`, rwdId: 'rwd-work', runRodNum: '021', ...records[kind] },
    signs: ['周强', '马林', '赵磊', '李伟'].map((name, at) => ({ name, signRole: at ? '02' : '01' })),
  }))
})
const storedAs = (world: World, id?: string) => controlRecords(world).find(({ record }) => record.id === id)
const signed = ({ signs }: Stored, role: string) =>
  signs.filter(sign => sign.signRole === role).map(({ name }) => ({ name }))

// A record stays open while it has no more signatures than the sheet has members: with three
// members, the fourth signature closes it.
openTexts.push((world, sheet) =>
  controlRecords(world)
    .filter(({ record, signs }) => record.rwdId === sheet.id && signs.length <= membersOf(world, sheet).length)
    .map(({ kind, record }) => ({ pageType: kinds[kind].pageType, id: record.id!, rwdId: sheet.id })),
)

/**
 * Builds the answer as a copy, so the flags and lists added here never reach the stored record.
 * Without its sheet a record counts as not found.
 */
function sent(world: World, stored: Stored, userId?: string): ControlRecord | undefined {
  const sheet = sheetOf(world, stored.record.rwdId)
  if (!sheet) return
  const leaderSignList = signed(stored, '01')
  const known = {
    ...stored.record,
    editFlag: sheet.groupLeder === userId,
    groupList: membersOf(world, sheet).map(person => ({ personName: person.empName })),
    leaderSignList,
  }
  // The signatures with role 02 go out as operatorSignList here, but as groupSignList for
  // lightning.
  if (stored.kind !== 'lightning') return { ...known, operatorSignList: signed(stored, '02') }
  const rwd = { id: sheet.id, groupLeder: sheet.groupLeder }
  // The later editFlag replaces the one in known: a lightning record can no longer be edited once
  // a 01 signature is there.
  return { ...known, rwd, editFlag: known.editFlag && !leaderSignList.length, groupSignList: signed(stored, '02') }
}

/** A stored record by its id, else a new one of the sheet; those that take photos have their id from the start. */
const read =
  (kind: Kind): Handler =>
  ({ id, rwdId }, world, { user }) => {
    const numbered = kind === 'lightning' || kind === 'installation'
    // Spreading false adds nothing, so the other two kinds get their id only when saved.
    const fresh = { rwdId, ...(numbered && { id: world.newId(), workAttachmentPhotos: {} }) }
    const stored = id ? storedAs(world, id) : { kind, record: fresh, signs: [] }
    // An id that belongs to another kind is answered as not found.
    const record = stored?.kind === kind && sent(world, stored, user?.id)
    return record ? yes(record) : no('记录不存在')
  }
const save =
  (kind: Kind): Handler =>
  (_asked, world, { json, user }) => {
    const sheet = sheetOf(world, json.rwdId)
    // Lightning records are saved by the sheet's leader only; for the other kinds it is enough
    // that the sheet exists.
    if (!sheet || (kind === 'lightning' && sheet.groupLeder !== user?.id)) return no('只有小组负责人可以保存')
    if (kinds[kind].required.some(member => !json[member])) return no('保存失败，信息不完整')
    // Dates arrive as text under names such as demolitionDateStr and are stored as demolitionDate,
    // the name that the first records use.
    const members = Object.entries(json).map(([name, value]) => [name.replace(/DateStr$/, 'Date'), value])
    const earlier = storedAs(world, json.id)
    // The first save sets createDate and later ones keep it, whatever the request says. Lightning
    // records get none here.
    const made = kind !== 'lightning' && { createDate: earlier?.record.createDate ?? Date.now() }
    // An id handed out by read before the first save is kept, so a given id need not be stored
    // yet.
    const record: ControlRecord = { ...Object.fromEntries(members), ...made, id: json.id || world.newId() }
    // Until a 01 signature exists, a save replaces the whole record but leaves its signatures.
    if (!earlier) controlRecords(world).push({ kind, record, signs: [] })
    else if (!signed(earlier, '01').length) earlier.record = record
    return yes({ id: record.id })
  }

export const answers: Answers = {
  'POST /jxWorkTask/getLightningList': ({ rwdId }, world, { user }) =>
    yes(
      controlRecords(world)
        .filter(({ kind, record }) => kind === 'lightning' && record.rwdId === rwdId)
        .map(stored => sent(world, stored, user?.id)),
    ),
  'POST /jxWorkTask/deleteLightning'({ id }, world) {
    const stored = storedAs(world, id)
    if (!stored) return no('记录不存在')
    // The record was just found in this same list, so indexOf cannot give -1, which would make
    // splice remove the last one.
    controlRecords(world).splice(controlRecords(world).indexOf(stored), 1)
    return yes()
  },
  'POST /jxWorkTask/getLightningRecord': read('lightning'),
  'POST /jxWorkTask/saveWorkLightningRecord': save('lightning'),
  'POST /jxWorkTask/workDeviceDemolition': read('removal'),
  'POST /jxWorkTask/workDeviceDemolitionRecordSelectOne': read('removal'),
  'POST /jxWorkTask/saveWorkDeviceDemolition': save('removal'),
  'POST /jxWorkTask/workDeviceInstall': read('installation'),
  'POST /jxWorkTask/workDeviceInstallRecordSelectOne': read('installation'),
  'POST /jxWorkTask/saveWorkDeviceInstall': save('installation'),
  'POST /jxWorkTask/lineXRayScanning': read('xRay'),
  'POST /jxWorkTask/lineXRayScanningRecordSelectOne': read('xRay'),
  'POST /jxWorkTask/saveLineXRayScanning': save('xRay'),

  'POST /jxWorkTask/savePhotoData'({ rwdId, aqId, photoType, photoPath, photoCode }, world) {
    if (!rwdId || !aqId || !photoType || !photoCode || !world.uploads.has(photoPath)) return no('照片信息不完整')
    const photo: RecordPhoto = { id: world.newId(), photoName: photoPath.split('/').pop(), photoPath }
    // A record that is not saved yet is not found here; its photo is then only returned to the
    // caller.
    const photos = storedAs(world, aqId)?.record.workAttachmentPhotos
    if (photos) photos[photoType] = [...(photos[photoType] ?? []), photo]
    return yes(photo)
  },
  'POST /jxWorkTask/workSignaSave'(_asked, world, { json, user }) {
    const { id, woekId = id, signType, signRole = '01', name = user?.empName, base64Str } = json
    const stored = storedAs(world, woekId)
    // With an id, that id also names the record unless woekId does, and signType is not checked.
    // Without one, signType has to fit the record's kind, such as 01 for lightning.
    if (!stored || !base64Str || (!id && signType !== kinds[stored.kind].signType)) return no('签名失败')
    // a message has asked for it
    if (id) businessStates(world).set(id, 'signed')
    // Signing again with the same name and role replaces the earlier signature, so repeats do not
    // raise the count that closes a record. The image is required, but only role and name are
    // kept.
    stored.signs = [
      ...stored.signs.filter(sign => sign.name !== name || sign.signRole !== signRole),
      { signRole, name },
    ]
    return yes()
  },
}
