import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { locals } from '@/core/locals'
import { type RowOf, table } from '@/core/tables'
import type { LocalDanger } from './dangers'

// The standard risk library on the phone: six levels, in which each row names the one above it.

declare module '@/core/locals' {
  interface Stored {
    /** The deployment whose library the tables hold. */
    riskLibrary: { serverUrl: string }
  }
}

/** One symptom of the library with everything above it. */
export interface LibraryEntry {
  id: string
  describe: string
  dangerId: string
  dangerName: string
  partId: string
  partName: string
  deviceId: string
  deviceName: string
  deviceTypeId: string
  deviceTypeName: string
  facilitieId: string
  facilitieName: string
  grade?: string
  gradeStr?: string
  /** The group under which a search lists it. */
  mainId?: string
  mainName?: string
}

const named = { id: 'id', name: 'text' } as const
const facilities = table('BASE_DANGER_FACILITIES', named)
const deviceTypes = table('BASE_DANGER_DEVICE_TYPE', { ...named, facilities_id: 'text' })
const devices = table('BASE_DANGER_DEVICE', { ...named, type_id: 'text' })
const deviceParts = table('BASE_DANGER_DEVICE_PART', { ...named, device_id: 'text' }, { indexes: [['id']] })
const riskTypes = table('BASE_DANGER_PART_TYPE', { ...named, part_id: 'text', code: 'text' }, { indexes: [['id']] })
/** A symptom carries all that stands above it. */
const symptoms = table(
  'BASE_DANGER_TYPE_DESCRIBE',
  {
    ID: 'id',
    NAME: 'id',
    DANGER_ID: 'id',
    PART_ID: 'id',
    DEVICE_ID: 'id',
    DEVICE_TYPE_ID: 'id',
    FACILITIE_ID: 'id',
    GRADE: 'text',
    GRADESTR: 'text',
    sdssName: 'text',
    sblxName: 'text',
    sdsbName: 'text',
    sbbjName: 'text',
    fxlxName: 'text',
    /** What the keywords are looked for in. */
    allname: 'text',
  },
  { indexes: [['ID'], ['DANGER_ID']] },
)

const symptomRow = (entry: LibraryEntry) => ({
  ID: entry.id,
  NAME: entry.describe,
  DANGER_ID: entry.dangerId,
  PART_ID: entry.partId,
  DEVICE_ID: entry.deviceId,
  DEVICE_TYPE_ID: entry.deviceTypeId,
  FACILITIE_ID: entry.facilitieId,
  GRADE: entry.grade,
  GRADESTR: entry.gradeStr,
  sdssName: entry.facilitieName,
  sblxName: entry.deviceTypeName,
  sdsbName: entry.deviceName,
  sbbjName: entry.partName,
  fxlxName: entry.dangerName,
  allname: [
    entry.facilitieName,
    entry.deviceTypeName,
    entry.deviceName,
    entry.partName,
    entry.dangerName,
    entry.describe,
  ].join(' '),
})
const entryOf = (row: RowOf<typeof symptoms>): LibraryEntry => ({
  id: row.ID,
  describe: row.NAME,
  dangerId: row.DANGER_ID,
  dangerName: row.fxlxName ?? '',
  partId: row.PART_ID,
  partName: row.sbbjName ?? '',
  deviceId: row.DEVICE_ID,
  deviceName: row.sdsbName ?? '',
  deviceTypeId: row.DEVICE_TYPE_ID,
  deviceTypeName: row.sblxName ?? '',
  facilitieId: row.FACILITIE_ID,
  facilitieName: row.sdssName ?? '',
  grade: row.GRADE,
  gradeStr: row.GRADESTR,
  mainId: [row.FACILITIE_ID, row.DEVICE_TYPE_ID, row.DEVICE_ID].join('-'),
  mainName: [row.sdssName, row.sblxName, row.sdsbName].join('-'),
})

/** Replaces the library: all levels, or none. */
export async function storeLibrary(entries: readonly LibraryEntry[]) {
  const { serverUrl } = context
  /** The rows of one level, each once: many entries share their part, and most their facility. */
  const level = <Row extends { id: string }>(rowOf: (entry: LibraryEntry) => Row) => [
    ...new Map(entries.map(rowOf).map(row => [row.id, row])).values(),
  ]
  const risks = level(entry => ({ id: entry.dangerId, name: entry.dangerName, part_id: entry.partId }))
  await qavdb.transaction([
    ...[facilities, deviceTypes, devices, deviceParts, riskTypes, symptoms].map(old => old.remove({})),
    facilities.insert(level(entry => ({ id: entry.facilitieId, name: entry.facilitieName }))),
    deviceTypes.insert(
      level(entry => ({ id: entry.deviceTypeId, name: entry.deviceTypeName, facilities_id: entry.facilitieId })),
    ),
    devices.insert(level(entry => ({ id: entry.deviceId, name: entry.deviceName, type_id: entry.deviceTypeId }))),
    deviceParts.insert(level(entry => ({ id: entry.partId, name: entry.partName, device_id: entry.deviceId }))),
    // the servers send no code: their own order stands for it
    riskTypes.insert(risks.map((risk, index) => ({ ...risk, code: String(index).padStart(6, '0') }))),
    symptoms.insert(entries.map(symptomRow)),
  ])
  locals.setObject('riskLibrary', { serverUrl })
}

/** The ids of another deployment's library mean nothing here. */
const isOurs = () => locals.getObject('riskLibrary').serverUrl === context.serverUrl
export const haveLibrary = async () => isOurs() && !!(await symptoms.one())

/** The symptoms in whose names every word occurs; without a word, all. */
export async function findSymptoms(words: string[]) {
  if (!isOurs()) return []
  const rows = await symptoms.select(
    `LEFT JOIN BASE_DANGER_PART_TYPE risk ON risk.id = DANGER_ID
     WHERE ${['1', ...words.map(() => 'allname LIKE ?')].join(' AND ')}
     ORDER BY risk.code, BASE_DANGER_TYPE_DESCRIBE.rowid`,
    words.map(word => `%${word}%`),
  )
  return rows.map(entryOf)
}

/** The entries of each level that lie below a choice, with the members that the server gives them. */
export const libraryLevels = {
  facilities: () => facilities.all(),
  typesOf: async (facilities_id: string) =>
    (await deviceTypes.all({ facilities_id })).map(({ id, name }) => ({ id, typeName: name })),
  typesWithFacility: () =>
    qavdb.all<{ id: string }>(
      `SELECT type.id AS id, type.name AS typeName, facility.id AS facilitiesId, facility.name AS facilitiesName
       FROM BASE_DANGER_DEVICE_TYPE type LEFT JOIN BASE_DANGER_FACILITIES facility ON facility.id = type.facilities_id
       ORDER BY type.rowid`,
    ),
  devicesOf: (type_id: string) => devices.all({ type_id }),
  partsOfDevice: (device_id: string) => deviceParts.all({ device_id }),
  partsOfType: (typeId: string) =>
    qavdb.all<{ id: string }>(
      `SELECT part.id AS id, device.id AS deviceId, device.name || '-' || part.name AS name
       FROM BASE_DANGER_DEVICE_PART part JOIN BASE_DANGER_DEVICE device ON device.id = part.device_id
       WHERE device.type_id = ? ORDER BY part.rowid`,
      [typeId],
    ),
  risksOf: (part_id: string) => riskTypes.all({ part_id }),
  symptomsOf: async (DANGER_ID: string) =>
    (await symptoms.all({ DANGER_ID }))
      .map(entryOf)
      .map(({ id, describe, grade, gradeStr }) => ({ id, describe, grade, gradeStr })),
}

/** What a record's levels are called, and its reference grade; a level that the library does not know has no name. */
export async function levelNames({ SDSS, SBLX, SDSB, SBBJ, FXLX, FXBX }: Partial<LocalDanger>) {
  if (!isOurs()) return {}
  const symptom = await symptoms.one({ ID: FXBX })
  return {
    sdssStr: (await facilities.one({ id: SDSS }))?.name,
    sblxStr: (await deviceTypes.one({ id: SBLX }))?.name,
    sdsbStr: (await devices.one({ id: SDSB }))?.name,
    sbbjStr: (await deviceParts.one({ id: SBBJ }))?.name,
    fxlxStr: (await riskTypes.one({ id: FXLX }))?.name,
    fxbxStr: symptom?.NAME,
    fxdjStr: symptom?.GRADESTR,
  }
}
