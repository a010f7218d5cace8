/*
 * Serves the ledger of crossings, the measurements made at them and a separate list of main
 * crossings. A save checks its required members, decodes the texts and lets `keepIn` change the
 * row or add a new one. A measurement belongs to an entry through `jckyid` and is also kept as a
 * detection, which is how the problem library can find it. Reading an entry joins it with its
 * latest measurement.
 */
import type { MainCrossing } from '@/domain/crossings/records'
import { type Answers, no, yes } from '../answers'
import {
  asDetection,
  crossings,
  deleteFrom,
  type Entry,
  levels,
  mainCrossings,
  namedEntry,
  namedRecord,
  records,
  type Survey,
} from '../ledger/crossings'
import { addMenus } from '../menus'
import type { World } from '../world'
import { inLibrary } from './problems'
import { decoded, keepIn, lacking, now, placeNames } from './saves'
import { keepDetection } from './store'

addMenus('台账管理', 415, ['交跨台账', 'jcgljiaokuataizhang'], ['三跨台账', 'accrossList'])

/** The least clearance above each type of crossed object, in metres. */
const leastClearance: Record<string, number> = { 1: 6, 2: 8, 3: 8.5, 4: 7 }
/**
 * Both saves require these, and `saveRecode` also copies them from a measurement when it has to
 * make the entry, so a member added here affects all three uses.
 */
const entryMembers = 'voltageGrade lineId towerId deptId kywType kywLevel kywName kywMethod jckyStatus'
const texts = 'kywName kywGth remarks supperLineName surveywd'

const entryOf = (world: World, id: string) => crossings(world).find(entry => entry.id === id)
/**
 * Relies on the order of the list: `keepIn` puts new records first, so the first match is the one
 * added last. Changing an older record does not move it.
 */
const latestOf = (world: World, id: string) => records(world).find(record => record.jckyid === id)
/** An entry with the values of its latest record. */
function measuredEntry(world: World, id: string) {
  const [entry, latest] = [entryOf(world, id), latestOf(world, id)]
  // Later spreads win: the entry's values cover those of the record, whose remarks are blanked
  // first so that they don't pass for the entry's. An unknown entry gives undefined.
  return entry && { ...(latest && namedRecord(world, latest)), remarks: '', ...namedEntry(world, entry), jckyid: id }
}

export const answers: Answers = {
  'GET /olvuDetectionJcky/getDictByType': ({ dictType }, world) => ({ t: world.dictionaries[dictType] }),
  'GET /olvuDetectionJcky/getKywLevelList': ({ kywType }) => ({
    t: levels[kywType]?.map(({ value, label }) => ({ ylzd1: value, ylzd2: label })),
  }),
  'GET /olvuDetectionJcky/getTowerListByLineId': ({ lineId }, world) => ({
    t: world.towers.filter(tower => tower.lineId === lineId).map(({ id, towerNo }) => ({ id, towerNo })),
  }),
  'POST /olvuDetectionJcky/getTaiZhangRecodeId': ({ towerid }, world) => ({
    t: world.tower(towerid) && {
      ...placeNames(world, towerid),
      id: crossings(world).find(entry => entry.towerId === towerid)?.id,
    },
  }),
  'POST /olvuDetectionJcky/getJxkyTaiZhangDetails': ({ id }, world) => ({ t: measuredEntry(world, id) }),
  'POST /olvuDetectionJcky/save': (sent, world, { user }) => {
    // 'office.id' is one flat key of the form, not a path into an object.
    const refusal = lacking(sent, `${entryMembers} office.id ylzd3`)
    if (refusal) return refusal
    // Used for a new entry alone; `keepIn` leaves these out when an id was sent, so the creator of
    // an existing entry stays.
    const made = { createUserId: user!.id, createDate: now(), isSameTower: '0' }
    const entry = keepIn<Entry>(crossings(world), world, decoded(sent, texts), made)
    // Reached when an id was sent that the ledger does not have.
    if (!entry) return no('保存失败，台账不存在')
    const latest = latestOf(world, entry.id)
    // An entry that has not been measured yet answers with flag "1", as a passed one does.
    return { ...yes(entry.id, '1'), flag: latest?.ifhg ?? '1', params1: inLibrary(world, latest?.id ?? '') }
  },
  'POST /olvuDetectionJcky/delete': ({ id }, world) =>
    latestOf(world, id) ? no('该台账已有检测记录，不能删除') : deleteFrom(crossings(world), id),

  'POST /olvuDetectionJcky/listRecodeNews': ({ jckyid }, world) => ({ t: measuredEntry(world, jckyid) }),
  'POST /olvuDetectionJcky/getJxkyTaiZhangRecordDetails': ({ id }, world) => {
    // a problem that was filed from an entry carries the entry's id
    const record = records(world).find(one => one.id === id) ?? latestOf(world, id)
    return { t: record && namedRecord(world, record) }
  },
  'POST /olvuDetectionJcky/saveRecode': (sent, world, { user }) => {
    const refusal = lacking(sent, `${entryMembers} ddjl bkywgd jkjj surveyuser surveydate`)
    if (refusal) return refusal
    const values = decoded(sent, texts)
    const made = { createUserId: user!.id, createDate: now() }
    // where the ledger knows no crossing yet, the first measurement enters it
    const place = Object.fromEntries(`${entryMembers} kywGth isSameTower`.split(' ').map(key => [key, values[key]]))
    // `place` has no id, so `keepIn` adds a row and cannot come back empty here.
    const jckyid = sent.jckyid || keepIn<Entry>(crossings(world), world, place, made)!.id
    // Type 2 needs 8 metres: 8 gives "1" and 7.9 gives "0". A type without a limit, or a distance
    // that is no number, compares as false and gives "0".
    const ifhg = Number(sent.jkjj) >= leastClearance[sent.kywType] ? '1' : '0'
    // `jckyid` and `ifhg` come after the sent values, so the verdict worked out here replaces one
    // that the form may bring.
    const record = keepIn<Survey>(records(world), world, { ...values, jckyid, ifhg }, made)
    if (!record) return no('保存失败，记录不存在')
    // A problem can be filed just for a known detection, so the record is kept as one before the
    // answer goes out.
    keepDetection(world, asDetection(world, record))
    return { ...yes(record.id, '1'), flag: ifhg, params1: inLibrary(world, record.id) }
  },

  'POST /detect/saveAcross': (sent, world) => {
    const refusal = lacking(sent, 'officeId userId lineId kyXTowerId kyDTowerId acrossName')
    if (refusal) return refusal
    const values = decoded(sent, 'acrossName milestone bkyUnit bkyUserName bkyPhone remarks')
    const entry = keepIn<MainCrossing>(mainCrossings(world), world, values)
    return entry ? yes(entry.id, '1') : no('保存失败，记录不存在')
  },
  'POST /detect/deleteAcross': ({ id }, world) => deleteFrom(mainCrossings(world), id),
}
