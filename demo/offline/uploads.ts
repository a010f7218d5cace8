/*
 * Takes in what a phone has recorded without signal and sends later: visits, problems, spot photos
 * and their files. Files and visits may come in either order: files wait in filesAhead, and
 * attachFiles runs after each accepted visit picture and after each stored visit. Visits and spot
 * records keep the ids given by the phone, so one that is sent again is answered as a success but
 * stored once. Problems sent along with a visit are stored after the visit itself has been
 * accepted.
 */
import { type Answers, type Handler, no, yes } from '../answers'
import { dayPlan } from '../dayplanpatrol/plans'
import { channels, channelVisits } from '../patrol/channel'
import { addSpotFile, spotRecords } from '../patrol/notes'
import { type Visit, visits } from '../patrol/patrol'
import { recordFiles } from '../risk/dangers'
import { addDanger } from '../risk/risk'
import { keepUpload, pictureTypes } from '../session/uploads'
import { part, type World } from '../world'

type Fields = Record<string, string>
/**
 * The picture routes answer in this form instead of the usual yes and no.
 */
const [taken, notTaken] = [{ resultInfo: 'success' }, { resultInfo: 'error' }]

/** Files that have come before their visit, by their ids: a file that is sent twice is there once. */
const filesAhead = part(() => new Map<string, Fields>())
/** The failed transfers that phones have reported. */
const errorReports = part(() => [] as Fields[])

/** Stores a problem that was recorded without signal: its text is not encoded, and its time is the phone's. */
function storeProblem({ startTimeStr, recordStartTimeStr = startTimeStr, ...sent }: Fields, world: World) {
  const { id, recordUserId, recordTower, dangerRecordType, dangerRange: dangerScale } = sent
  // Encoded here so that addDanger gets the text in the same form as from a phone with signal.
  const recordRemarks = encodeURIComponent(sent.recordRemarks ?? '')
  const what = { id, recordUserId, recordTower, dangerRecordType, dangerScale, recordRemarks }
  // Without a time addDanger is not called, and the empty result lets the caller refuse the
  // record.
  const danger = recordStartTimeStr && addDanger(what, world)
  // Adds the fields that addDanger was not given. What it has set itself wins over the sent
  // values, except for the time, which is the phone's.
  return danger && Object.assign(danger, { ...sent, ...danger, recordStartTimeStr })
}
function problemsIn(params: Fields) {
  const problems: Fields[] = []
  for (const [name, value] of Object.entries(params)) {
    // A name such as "uavDangerRecordList[1][id]" sets the id of the second problem; other names
    // do not match and are skipped. The indexes should run from 0 without gaps, as addVisit passes
    // on each slot.
    const [, at, column] = /^uavDangerRecordList\[(\d+)\]\[(\w+)\]$/.exec(name) ?? []
    if (column) (problems[Number(at)] ??= {})[column] = value
  }
  return problems
}

function storeChannelVisit({ opid, opobjid, opuserid, opusername, intimeStr, inJdGps, inWdGps }: Fields, world: World) {
  // The phone may name the channel itself or one of its towers.
  const channel = channels(world).find(one => one.id === opobjid || one.towerIds.includes(opobjid))
  if (!channel) return false
  const by = { opid, opuserid, opusername, intime: intimeStr }
  if (!channelVisits(world).some(visit => visit.opid === opid))
    channelVisits(world).unshift({
      ...by,
      channelId: channel.id,
      inXxdz: '',
      inJdGps,
      inWdGps,
      fileList: [],
      towers: [],
    })
  return true
}
function storeTowerVisit({ opid, opobjid, opuserid, major, intimeStr, outtimeStr, dayTaskId }: Fields, world: World) {
  // A tower visit is complete only with a known tower and a time of leaving; the channel visit
  // above does without the latter.
  if (!world.tower(opobjid) || !outtimeStr) return false
  const visit: Visit = {
    opid,
    userid: opuserid,
    towerId: opobjid,
    opstatus: '2',
    major,
    intime: intimeStr,
    outtime: outtimeStr,
    startedAt: Date.parse(intimeStr),
    addr: '',
    dayTaskId: dayTaskId || undefined,
    photos: [],
  }
  if (!visits(world).some(one => one.opid === opid)) visits(world).push(visit)
  // Ticks the tower off in its day plan. A visit outside a plan finds nothing here and is still
  // valid.
  const planned = dayPlan(world, dayTaskId)?.towers.find(tower => tower.towerId === opobjid)
  if (planned) planned.done = true
  return true
}
/** Gives a visit the files that have come for it. */
function attachFiles(opid: string, world: World) {
  const visit = visits(world).find(one => one.opid === opid)
  const channelVisit = channelVisits(world).find(one => one.opid === opid)
  for (const { id, filepath, fileremarkname, typeId, isdanger, ...file } of filesAhead(world).values()) {
    // Files of other visits, and those whose visit has not come yet, stay in the map for a later
    // call.
    if (file.opid !== opid || (!visit && !channelVisit)) continue
    // Removed at once so that the next call does not attach the file again; a Map allows this
    // while it is being iterated.
    filesAhead(world).delete(id)
    // The remark tells the kind: sign-in is "0", video "2" and anything else a photo, "1". On a
    // tower visit these go to filepath, clips and photos; a channel visit keeps them in one list.
    const filetype = { 签到: '0', 视频: '2' }[fileremarkname] ?? '1'
    if (!visit) channelVisit!.fileList.push({ fileid: id, filetype, filepath: `/${filepath}` })
    else if (filetype === '0') visit.filepath = filepath
    else if (filetype === '2') (visit.clips ??= []).push({ fileid: id, filepath })
    else visit.photos.push({ id, typeId, filepath, isdanger: Number(isdanger) })
  }
}
const addVisit: Handler = (params, world, { user }) => {
  const store = params.tdFlag === 'tdfile' ? storeChannelVisit : storeTowerVisit
  // People can hand in just their own visits.
  const whole = params.opid && params.intimeStr && params.opuserid === user!.id
  if (!whole || !store(params, world)) return no('巡视记录不完整', '0')
  // Has to follow store, since the files are attached to the visit that it has just added.
  attachFiles(params.opid, world)
  for (const problem of problemsIn(params)) storeProblem(problem, world)
  return yes(undefined, '1')
}

// Copies the handler that stands under ssp at this moment, so the module that registers it has to
// be loaded before.
pictureTypes.lxssp = pictureTypes.ssp

/** What was recorded without signal comes up: visits, problems, spot photos, and their files. */
export const answers: Answers = {
  'POST /manualPatrol/uploadImageForNewURL': (params, world, call) => {
    const { id, opid, type } = params
    if (!id || !opid || !['olvu', 'tdfile', 'gtjy'].includes(type) || !call.files.length) return notTaken
    filesAhead(world).set(id, { ...params, filepath: keepUpload(world, call, 'xunshi').slice(1) })
    // Attaches the picture straight away if its visit is already there; otherwise it waits.
    attachFiles(opid, world)
    return taken
  },
  'POST /manualPatrol/uploadXunshiDangerImages': ({ id, recordId, type, voiceLength }, world, call) => {
    if (!id || !recordId || !call.files.length) return notTaken
    const filepath = keepUpload(world, call, 'fxsb').slice(1)
    const file = { id, opid: recordId, kind: type === '2' ? 'voice1' : 'fxsb', filepath, voiceLength }
    if (!recordFiles(world).some(one => one.id === id)) recordFiles(world).push(file)
    return taken
  },
  'POST /manualPatrol/addOlvuJobOP': addVisit,
  'POST /patrolRecord/uploadErrorRecord': (params, world) => {
    errorReports(world).push(params)
    return yes()
  },

  'POST /offline/addOlvuJobOP': addVisit,
  'POST /offline/autoUploadDangerFromXunShi': ({ opids }, world) => {
    for (const visit of visits(world).filter(one => opids.split(',').includes(one.opid))) {
      for (const { id: photoId, filepath } of visit.photos.filter(photo => photo.isdanger)) {
        // The id is derived from the photo, so a repeated request finds the same danger id and
        // does not add the picture twice.
        const id = `danger-of-${photoId}`
        // storeProblem takes startTimeStr when no recordStartTimeStr is given, so the danger gets
        // the time of the visit.
        const by = { recordUserId: visit.userid, recordTower: visit.towerId, startTimeStr: visit.intime }
        storeProblem({ id, ...by, recordRemarks: '巡视照片标记为异常' }, world)
        if (!recordFiles(world).some(file => file.opid === id))
          recordFiles(world).push({ id: photoId, opid: id, kind: 'fxsb', filepath })
      }
    }
    return yes(undefined, '1')
  },
  'POST /offline/addDangerRecord': (params, world) =>
    storeProblem(params, world) ? yes(undefined, '1') : no('风险记录不完整', '0'),
  'POST /offline/addDsDangerRecord': (params, world) =>
    storeProblem(params, world) ? yes(undefined, '1') : no('风险记录不完整', '0'),

  'POST /offline/addOlvuPatRecord': ({ patTimeStr: patTime, ...params }, world) => {
    const { id, patUser, patOrg } = params
    if (!id || !patTime || !world.person(patUser)) return no('保存失败')
    // A record that is sent again keeps its first version along with the files already attached to
    // it.
    if (!spotRecords(world).some(record => record.id === id))
      spotRecords(world).unshift({ ...params, id, patUser, patOrg, patTime, photolists: [] })
    return yes(id, '1')
  },
  'POST /offline/audioRecorderUpload': ({ type, recordId, orderNum, playTime }, world, call) => {
    // Checked before keepUpload, so no file is kept for an unknown record.
    if (!spotRecords(world).some(record => record.id === recordId)) return no('上传失败')
    const filePath = keepUpload(world, call, 'pat').slice(1)
    return yes({ id: addSpotFile(world, recordId, { fileType: type, filePath, orderNum: Number(orderNum), playTime }) })
  },
}
