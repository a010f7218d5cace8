/*
 * Answers the requests for spot photos, quick notes on towers and crimped conductors, and for the
 * danger reports that grow out of notes. Each of the three kinds has its own list in the world,
 * and new records go to the front. Files reach them in different ways: a spot record is saved
 * first and its files follow under its id, a quick note's files are sent ahead under `ssjId`, and
 * a crimp record arrives with its first photo. A note stays pending until `setHandled` settles it,
 * for instance when it is ignored or reported as a danger.
 */
import { type Answers, type Call, type Handler, no, page, yes } from '../answers'
import { dangers, filesOf, recordFiles, shown } from '../risk/dangers'
import { addMenus } from '../menus'
import { byDistance, now } from './patrol'
import { addDanger, answers as risk, plain } from '../risk/risk'
import { keepUpload, pictureTypes } from '../session/uploads'
import { dict, extendWorld, part, type Person, type World } from '../world'

addMenus('巡视', 130, ['随手拍', 'suiShouPai'], ['随手记', 'olvuScribblings'])
addMenus('检修', 994, ['压接管控', 'daoxianyjgk'])

// ---- spot photos -----------------------------------------------------------------------------------------------

interface SpotFile {
  id: string
  fileType: string
  filePath: string
  /**
   * Decides the place in the list, whatever order the uploads arrive in.
   */
  orderNum: number
  playTime?: string
  /**
   * Set by a later `spfm` upload, which finds the clip by its id.
   */
  picPath?: string
}
interface SpotRecord {
  id: string
  patUser: string
  patOrg: string
  patTime: string
  photolists: SpotFile[]
  /**
   * Lets a record keep the other members of the form just as they were sent.
   */
  [member: string]: any
}
export const spotRecords = part((): SpotRecord[] => [
  {
    id: 'spot-1',
    patUser: 'u-liwei',
    patUserName: '李伟',
    patOrg: 'o-1',
    patTime: now(),
    patAddr: '岱东省泉城市历山区220kV泉东线003号塔附近',
    patWeather: '晴',
    content: '塔基旁有人堆放建筑垃圾',
    auditState: '1',
    photolists: [{ id: 'spot-1-1', fileType: '1', filePath: 'img/photo.jpg', orderNum: 1 }],
  },
])
/**
 * Adds a file to a record and returns the file's new id, which an `spfm` upload then sends as its
 * `recordId`. An id comes back even when no such record exists, and in that case nothing is
 * stored.
 */
export const addSpotFile = (world: World, recordId: string, file: Omit<SpotFile, 'id'>) => {
  const id = world.newId()
  const files = spotRecords(world).find(record => record.id === recordId)?.photolists
  files?.push({ ...file, id })
  // Sorts in place after each upload, so files sent as 1, 3, 2 end up as 1, 2, 3.
  files?.sort((a, b) => a.orderNum - b.orderNum)
  return id
}
// "ssp" is a spot photo, "spfm" the cover of a clip
pictureTypes.ssp = (path, { recordId, orderNum }, world) =>
  addSpotFile(world, recordId, { fileType: '1', filePath: path.slice(1), orderNum: Number(orderNum) })
// `recordId` is the id of a file here, not of a record, so the files of all records are searched.
pictureTypes.spfm = (path, { recordId: clipId }, world) => {
  const clip = spotRecords(world)
    .flatMap(record => record.photolists)
    .find(file => file.id === clipId)
  if (clip) clip.picPath = path.slice(1)
  return world.newId()
}
/** Everybody sees his own records, with a `dataScope` below 6 also those of his office, below 5 all. */
const sees = ({ roles: [{ dataScope }], id, office }: Person, { patUser, patOrg }: SpotRecord) =>
  patUser === id || (Number(dataScope) < 6 && patOrg === office.id) || Number(dataScope) < 5

/**
 * A record starts with `addOlvuPatRecord`, whose answer carries the id that the uploads then name
 * as `recordId`. The day's list is narrowed by `sees`, and an audit changes the stored record in
 * place.
 */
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
  'POST /user/getWeatherInfo': () => yes({ weather: '晴', temperature: '3' }),
  'POST /pat/addOlvuPatRecord': (params, world) => {
    // named for the compiler alone: it does not know the members of `params`
    const { patUser, patOrg } = params
    const patTowerName = world.tower(params.patTowerId)?.towerName
    // `params` is spread first, so that the id, the time and the empty file list set here win over
    // members of the same name.
    const record = { ...params, patUser, patOrg, id: world.newId(), patTime: now(), patTowerName, photolists: [] }
    spotRecords(world).unshift(record)
    return yes(record.id, '1')
  },
  'POST /pat/audioRecorderUpload': ({ type, recordId, orderNum, playTime }, world, call) => {
    // The first character is cut off, so that the path has the form of the sample's
    // 'img/photo.jpg'.
    const filePath = keepUpload(world, call, 'pat').slice(1)
    return yes({ id: addSpotFile(world, recordId, { fileType: type, filePath, orderNum: Number(orderNum), playTime }) })
  },
  'POST /pat/findListForOlvuPatRecode': ({ patTimeStr }, world, { user }) => {
    // the client sends 2026-1-5
    const day = patTimeStr.replace(/\b\d\b/g, '0$&')
    return { t: spotRecords(world).filter(record => record.patTime.startsWith(day) && sees(user!, record)) }
  },
  'POST /pat/getOlvuPatRecodeDetail': ({ id }, world) =>
    yes(
      spotRecords(world).find(record => record.id === id),
      '1',
    ),
  'POST /pat/updateOlvuPatRecord': ({ id, ...audit }, world) => {
    const record = spotRecords(world).find(one => one.id === id)
    // The state comes last and so wins over one sent with the audit. The record's id cannot
    // change, since it was taken out of `audit` above.
    if (record) Object.assign(record, audit, { auditState: '2' })
    return yes(undefined, record ? '1' : '0')
  },
}

// ---- quick notes -----------------------------------------------------------------------------------------------

interface QuickNote {
  id: string
  /** The id its files were sent under before it was saved. */
  ssjId: string
  userId: string
  towerId: string
  lineId: string
  /**
   * `listForXunShi` selects pending notes by this together with `towerId`; the seeded notes have
   * none.
   */
  xsopId?: string
  discoveryTime: string
  handled?: boolean
  [member: string]: any
}
/**
 * Repeats the tower's id as `towerId`, because a note that spreads the result puts its own `id` in
 * place of the tower's. Undefined for an unknown tower, which adds nothing when spread.
 */
const towerOf = (world: World, id: string) => {
  const tower = world.tower(id)
  const voltageGradeStr = world.dictionaries.VOLTAGE_GRADE.find(item => item.value === tower?.voltageGrade)?.label
  return tower && { ...tower, towerId: tower.id, voltageGradeStr }
}
/**
 * Seeds notes for the towers of the second line whose `orders` is 4, 15, 26 and so on. Their days
 * count down from the 20th, so the newest is in front, as in a list that grows there.
 */
const quickNotes = part(world =>
  world.lines[1].towers
    .filter(tower => tower.orders % 11 === 4)
    .map((tower, index): QuickNote => ({
      ...towerOf(world, tower.id)!,
      id: `note-${index}`,
      ssjId: '',
      userId: 'u-liwei',
      towerId: tower.id,
      qtSource: '1',
      qtSourceStr: '专业巡视',
      qtRemarks: ['防振锤移位', '线下新栽杨树', '接地引下线锈蚀', '相序牌缺失'][index % 4],
      discoveryTime: `2026-12-${20 - index} 10:20:00`,
    })),
)
/**
 * Joins in the author's name and the files. Files are not part of a note but are looked up by
 * `ssjId` and kind, so a copy of the note with another `ssjId` shows other files.
 */
const noteShown = (world: World, note: QuickNote) => ({
  ...note,
  createName: world.person(note.userId)?.empName,
  imageList: filesOf(world, note.ssjId, 'fxsb'),
  whAudioRecorderList: filesOf(world, note.ssjId, 'voice1').map(file => ({ ...file, filesize: '1' })),
})
/** `lineName` comes URI-encoded twice, `towerNo` through `escape()`. */
const namesIn = ({ lineName, towerNo }: Record<string, string>) => [plain(lineName), unescape(towerNo ?? '')]
/** Settles a note; false when none with this id is pending. */
export const setHandled = (world: World, id?: string) => {
  // Settled notes are passed over, so a second call with the same id returns false, and `ignoreQt`
  // then answers with a refusal.
  const note = quickNotes(world).find(one => one.id === id && !one.handled)
  if (note) note.handled = true
  return !!note
}
extendWorld(world =>
  Object.assign(world.dictionaries, {
    olvu_xs_log_climax: dict('1:A相', '2:B相', '3:C相', '14:地线', '15:光缆'),
    SIZE_TYPE: dict('1:大', '2:中', '3:小'),
    LINE_DISTINCTION: dict('1:主线', '2:支线'),
  }),
)

const scribblings: Answers = {
  'POST /olvuScribblings/list': (asked, world) => {
    const [lineName, towerNo] = namesIn(asked)
    // An empty filter lets notes pass, except `isDeal`, which has to be '1' or '0' for anything to
    // match. The office is found through the note's line. Days are compared as text, and both ends
    // of the period count.
    const found = quickNotes(world).filter(
      note =>
        (note.handled ? '1' : '0') === asked.isDeal &&
        (!asked.voltageGrade || note.voltageGrade === asked.voltageGrade) &&
        (!asked.officeId || world.lines.find(line => line.id === note.lineId)?.officeId === asked.officeId) &&
        String(note.lineName).includes(lineName) &&
        String(note.towerNo).includes(towerNo) &&
        (!asked.beginDiscoveryTime || note.discoveryTime.slice(0, 10) >= asked.beginDiscoveryTime) &&
        (!asked.endDiscoveryTime || note.discoveryTime.slice(0, 10) <= asked.endDiscoveryTime),
    )
    const rows = found.map(note => noteShown(world, note))
    return { ...page(rows, asked.pageNo, asked.pageSize), flag: '1' }
  },
  'POST /olvuScribblings/ignoreQt': ({ id }, world) => (setHandled(world, id) ? yes() : no('该问题已处理')),
  'POST /olvuScribblings/form': ({ id }, world, { user }) => {
    const note = quickNotes(world).find(one => one.id === id)
    // A request without an id opens the form for a new note and gets just the user's office. Only
    // an id that finds nothing is refused.
    if (id && !note) return no('该随手记已删除')
    return yes({ ...(note && noteShown(world, note)), office: user!.office })
  },
  'POST /olvuScribblings/save': (_params, world, { json, user }) => {
    // The order of the spreads matters: what the form sends wins over the tower's members, and the
    // id, author and time set here win over both. Otherwise the note could go under the tower's
    // `id`.
    const note = { ...towerOf(world, json.towerId), ...json, id: world.newId(), userId: user!.id, discoveryTime: now() }
    quickNotes(world).unshift(note)
    return yes()
  },
  'POST /olvuScribblings/listForXunShi': ({ xsopId, towerId }, world) =>
    yes(quickNotes(world).filter(note => !note.handled && note.xsopId === xsopId && note.towerId === towerId)),
  'POST /olvuScribblings/getTowerMsgByTowerId': ({ towerId }, world) => yes(towerOf(world, towerId)),
  /** Copies a note's files to the report `opId` if `isInsert` is "Y", and returns the note with the report's files. */
  'POST /olvuScribblings/insertFileMsgByssjId': ({ id, isInsert, opId }, world) => {
    const note = quickNotes(world).find(one => one.id === id)
    if (!note) return no('该随手记已删除')
    const files = recordFiles(world)
    if (isInsert === 'Y') {
      // `filter` makes an array of its own, so adding to `files` does not disturb the copying. The
      // copies get new ids and the report's `opid`, and the note keeps its own files.
      const noteFiles = files.filter(file => file.opid === note.ssjId)
      files.push(...noteFiles.map(file => ({ ...file, id: world.newId(), opid: opId })))
    }
    // `noteShown` lists the files under `ssjId`: here those of the report
    return yes({ ...noteShown(world, { ...note, ssjId: opId }), basCTower: world.tower(note.towerId) })
  },
}
/** Reports of the O&M edition. One that is made of a note settles it; here `ssjId` is the note's own id. */
const report: Handler = ({ ssjId, dangerRange, ...params }, world) => {
  // The note is settled only once the danger has been stored, so a failed report leaves it
  // pending. `setHandled` may find nothing, as for a report made without a note, and the report
  // still succeeds.
  if (!addDanger({ ...params, dangerScale: dangerRange }, world)) return no('保存失败')
  setHandled(world, ssjId)
  return yes()
}
const ownReports =
  (type: string): Handler =>
  ({ recordUserId }, world) => {
    const own = dangers(world).filter(
      danger => danger.recordUserId === recordUserId && danger.dangerRecordType === type,
    )
    return yes(
      own.map(one => shown(world, one)),
      '1',
    )
  }
/**
 * `deletePicNew` is a second route to the handler that the risk answers have for `deletePic`, so a
 * change there affects both.
 */
const reports: Answers = {
  'POST /recordYJ/insertDangerous': report,
  'GET /recordYJ/historyDangerList': ownReports('2'),
  'POST /danger/deletePicNew': risk['POST /danger/deletePic'],
}

// ---- crimped conductors ----------------------------------------------------------------------------------------

interface CrimpRecord {
  id: string
  userName?: string
  lineName: string
  createDate: string
  /**
   * Holds the photo sent on saving; further ones are added through `uploadWireCrimpControlImage`.
   */
  imageList: { id: string; filepath: string }[]
  [member: string]: any
}
const crimpRecords = part((): CrimpRecord[] => [
  {
    id: 'crimp-1',
    name: '220kV泉东线(#005,#006)',
    lineName: '220kV泉东线',
    towernames: '220kV泉东线005号杆塔,220kV泉东线006号杆塔,',
    userName: '赵磊',
    createDate: now(),
    xxdz: '岱东省泉城市历山区220kV泉东线005号塔附近',
    altitude: '80',
    remarks: 'A相耐张线夹压接，对边距合格',
    imageList: [{ id: 'crimp-1-1', filepath: 'img/photo.jpg' }],
  },
])
/**
 * Stores the upload of the request as a side effect, so it should run once for each photo and only
 * when there is a record to take it.
 */
const crimpPhoto = (world: World, call: Call) => ({ id: world.newId(), filepath: keepUpload(world, call).slice(1) })

const crimps: Answers = {
  'GET /xunshi/findTowerNearBy': ({ latitudeBaidu, longitudeBaidu }, world) =>
    yes(
      byDistance(world, latitudeBaidu, longitudeBaidu)
        .filter(({ metres }) => metres < 5000)
        .map(({ tower }) => tower),
      '1',
    ),
  'POST /xunshi/saveWireCrimpControl': (params, world, call) => {
    // As with spot records, the request is spread first and the id, author, time and photo set
    // here win over it.
    const record = {
      ...params,
      id: world.newId(),
      lineName: params.lineName, // named for the compiler alone
      userName: call.user?.empName,
      createDate: now(),
      imageList: [crimpPhoto(world, call)],
    }
    crimpRecords(world).unshift(record)
    // The client sends this id back as `opid` with each further photo.
    return yes(record.id)
  },
  'POST /xunshi/uploadWireCrimpControlImage': ({ opid }, world, call) => {
    // With an unknown `opid` the optional chain ends before `crimpPhoto` runs, so no file is
    // stored, though the answer is the same.
    crimpRecords(world)
      .find(record => record.id === opid)
      ?.imageList.push(crimpPhoto(world, call))
    return yes()
  },
  'GET /xunshi/getDaoxianyjgklist': ({ beginDateStr, endDateStr, userName = '', lineName = '' }, world) =>
    crimpRecords(world).filter(record => {
      const day = record.createDate.slice(0, 10)
      // Parts of names match, without regard to blanks around the filter. A record that has no
      // `userName` does not match even an empty filter.
      const named = record.userName?.includes(userName.trim()) && record.lineName.includes(lineName.trim())
      return day >= beginDateStr && day <= endDateStr && named
    }),
  'GET /xunshi/getWireCrimpControlById': ({ id }, world) => crimpRecords(world).find(record => record.id === id),
}

/** Spot photos, quick notes and the records of crimped conductors. */
export const answers: Answers = { ...spots, ...scribblings, ...reports, ...crimps }
