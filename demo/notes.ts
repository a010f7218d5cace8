/*
 * Keeps spot photo records with their attached files, and answers the requests that create, list,
 * show and audit them. A record is created first and its id returned; pictures and recordings then
 * arrive one by one under that id and go through addSpotFile. A cover picture comes last, as it
 * refers to the id of a file that is already attached.
 */
import { type Answers, yes } from './answers'
import { addMenus } from './menus'
import { byDistance, now } from './patrol'
import { keepUpload, pictureTypes } from './uploads'
import { part, type Person, type World } from './world'

addMenus('巡视', ['随手拍', 'suiShouPai'])

// ---- spot photos -----------------------------------------------------------------------------------------------

interface SpotFile {
  id: string
  fileType: string
  filePath: string
  orderNum: number
  playTime?: string
  picPath?: string
}
interface SpotRecord {
  id: string
  patUser: string
  patOrg: string
  patTime: string
  photolists: SpotFile[]
  [member: string]: any
}
const spotRecords = part(() => [] as SpotRecord[])
const addSpotFile = (world: World, recordId: string, file: Omit<SpotFile, 'id'>) => {
  // The id is returned even if no record matches, in which case nothing is stored.
  const id = world.newId()
  const files = spotRecords(world).find(one => one.id === recordId)?.photolists
  files?.push({ ...file, id })
  // Uploads may arrive in any order: 3, 1, 2 is kept as 1, 2, 3.
  files?.sort((a, b) => a.orderNum - b.orderNum)
  return id
}
pictureTypes.ssp = (path, { recordId, orderNum }, world) =>
  addSpotFile(world, recordId, { fileType: '1', filePath: path.slice(1), orderNum: Number(orderNum) })
// Here recordId is the id of an attached file, not of a spot record, so the search goes through
// the files of all records.
pictureTypes.spfm = (path, { recordId }, world) => {
  const clip = spotRecords(world)
    .flatMap(one => one.photolists)
    .find(file => file.id === recordId)
  if (clip) clip.picPath = path.slice(1)
  return world.newId()
}
/** Whoever leads a team also sees what his people have recorded. */
const sees = ({ roles: [{ dataScope }], id, office }: Person, { patUser, patOrg }: SpotRecord) =>
  patUser === id || (Number(dataScope) < 6 && patOrg === office.id) || Number(dataScope) < 5

const spots: Answers = {
  'GET /pat/chooseSignTower': ({ latitudeBaidu, longitudeBaidu }, world) =>
    yes(
      byDistance(world, latitudeBaidu, longitudeBaidu)
        .filter(({ metres }) => metres < 1500)
        .map(({ tower, metres }) => ({
          id: tower.id,
          towerName: tower.towerName,
          distance: `${Math.round(metres)}米`,
        })),
    ),
  'POST /user/getWeatherInfo': () => yes({ weather: '晴', temperature: '3℃' }),
  'POST /pat/addOlvuPatRecord': (params, world) => {
    const { patUser, patOrg } = params
    const patTowerName = world.tower(params.patTowerId)?.towerName
    // The server's own values follow the spread, so an id, a time or a file list sent by the phone
    // cannot replace them.
    const record = { ...params, patUser, patOrg, id: world.newId(), patTime: now(), patTowerName, photolists: [] }
    spotRecords(world).unshift(record)
    return yes(record.id, '1')
  },
  'POST /pat/audioRecorderUpload': ({ type, recordId, orderNum, playTime }, world, call) => {
    const filePath = keepUpload(world, call, 'pat').slice(1)
    return yes({ id: addSpotFile(world, recordId, { fileType: type, filePath, orderNum: Number(orderNum), playTime }) })
  },
  'POST /pat/findListForOlvuPatRecode': ({ patTimeStr }, world, { user }) => {
    // Pads single digits to match the stored time: "2024-5-3" becomes "2024-05-03", while
    // "2024-05-11" stays as it is.
    const day = patTimeStr.replace(/\b\d\b/g, '0$&')
    // The first role decides what is visible: a dataScope below 5 shows all records, 5 adds those
    // of the own office, and anything higher leaves the person's own.
    return { t: spotRecords(world).filter(one => one.patTime.startsWith(day) && sees(user!, one)) }
  },
  'POST /pat/getOlvuPatRecodeDetail': ({ id }, world) =>
    yes(
      spotRecords(world).find(one => one.id === id),
      '1',
    ),
  'POST /pat/updateOlvuPatRecord': ({ id, ...audit }, world) => {
    const record = spotRecords(world).find(one => one.id === id)
    // auditState comes last, so it becomes "2" whatever the form has sent.
    if (record) Object.assign(record, audit, { auditState: '2' })
    return yes(undefined, record ? '1' : '0')
  },
}

/** Spot photos, quick notes and the records of crimped conductors. */
export const notes: Answers = { ...spots }
