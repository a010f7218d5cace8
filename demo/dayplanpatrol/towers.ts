/*
 * Answers the requests of a day plan's patrol: its towers, sign-out, remarks and video clips. The
 * plan's entries carry a `done` mark, while the visits are a separate list that is searched by
 * opid, tower, user or plan. A clip is put on its visit by the upload, and its cover picture comes
 * later, found through the clip's fileid. Signing out closes the visit first and then, if that
 * worked, the plan's entry.
 */
import { type Answers, no, page, replacing, yes } from '../answers'
import { openProblems } from '../risk/openProblems'
import { addMenus } from '../menus'
import { byDistance, patrolTower, visits } from '../patrol/patrol'
import { keepUpload, pictureTypes } from '../session/uploads'
import { extendWorld, type World } from '../world'
import { dayPlan } from './plans'

addMenus('巡视', 105, ['人工巡视', 'manualPatrolList'])
extendWorld(({ settings }) => {
  settings.patrol_app_out = { value: '0' }
})

const visitOf = (world: World, opid?: string) => visits(world).find(visit => visit.opid === opid)
/**
 * The fourth place is undefined, so a tower with orders 7 (7 % 4 = 3) has no landform and one with
 * orders 5 is '丘陵'.
 */
const landforms = ['平原', '丘陵', '山地', undefined]

function problemsAt(world: World, towerId: string) {
  const { hazards, defects } = openProblems(world)
  const here = (one: { towerId: string }) => one.towerId === towerId
  const all = [
    ...hazards.filter(here).map(record => ({ id: record.id, dangerRecordType: '1', bemrHazardRecord: record })),
    ...defects.filter(here).map(record => ({ id: record.id, dangerRecordType: '2', bemrDefectRecord: record })),
  ]
  // A tower without open problems gives undefined, not an empty list.
  return all.length ? all : undefined
}

pictureTypes.xsspfm = (path, { opid, videoId }, world) => {
  const clip = visitOf(world, opid)?.clips?.find(one => one.fileid === videoId)
  // Kept without its first character, as the clip's own filepath is. When no clip matches, the
  // picture is attached to nothing, yet an id is still answered.
  if (clip) clip.fenmianPath = path.slice(1)
  return world.newId()
}

/** The towers of a day plan, and what its visits have beside those of a daily patrol: clips, and a later remark. */
export const answers: Answers = {
  'POST /xunshi/getManualPatrolTower': (asked, world, { user }) => {
    const { dayTaskId, opstatus, latitudeBaidu, longitudeBaidu, currentPage, pageNum } = asked
    // "2" asks for the finished towers, and whatever else for the unfinished; an unknown plan
    // gives an empty list.
    const entries = dayPlan(world, dayTaskId)?.towers.filter(tower => tower.done === (opstatus === '2')) ?? []
    const towers = entries.map(entry => world.tower(entry.towerId)!)
    // The page is cut before the rows are built, so visits and problems are looked up just for the
    // towers on it.
    const near = page(byDistance(world, latitudeBaidu, longitudeBaidu, towers), currentPage, pageNum).t.list
    const t = near.map(({ tower, metres }) => {
      // Visits of all users: the pictures come from the last finished one, whoever made it, while
      // opId, intime and major come from the user's own visit under this plan.
      const here = visits(world).filter(one => one.towerId === tower.id)
      const visit = here.findLast(one => one.dayTaskId === dayTaskId && one.userid === user!.id)
      const begun = visit ? '1' : '-1'
      return {
        towerId: tower.id,
        towerName: tower.towerName,
        latitudeBaidu: tower.latitudeBaidu,
        longitudeBaidu: tower.longitudeBaidu,
        distance: patrolTower(world, tower, user!, metres).distance,
        towerLandformStr: landforms[tower.orders % landforms.length],
        basCSection: { basCLine: { xlid: tower.lineId, lineName: tower.lineName } },
        dangers: problemsAt(world, tower.id),
        xunjianPics: here.findLast(one => one.opstatus === '2')?.photos.map(({ filepath }) => ({ filepath })),
        opId: visit?.opid,
        opstatus: opstatus === '2' ? '2' : begun,
        intime: visit?.intime,
        major: visit?.major,
        myOpFlag: '1',
      }
    })
    return { t }
  },
  'POST /xunshi/towerSignOut': replacing(({ opid, dayTaskId, opobjid }, world, _call, replaced) => {
    // This has to run first, because the check below reads the visit as that answer leaves it.
    const answer = replaced()
    const entry = dayPlan(world, dayTaskId)?.towers.find(tower => tower.towerId === opobjid)
    if (entry && visitOf(world, opid)?.opstatus === '2') entry.done = true
    return answer
  }),
  'POST /xunshi/xiugaiRemark': ({ opid, remark }, world) => {
    const visit = visitOf(world, opid)
    if (!visit) return no('修改失败，没有找到巡视记录')
    visit.remark = remark
    return yes()
  },
  'POST /xunshi/videoUpload': ({ opid }, world, call) => {
    const visit = visitOf(world, opid)
    if (!visit || !call.files.length) return no('视频上传失败')
    const fileid = world.newId()
    // The fileid returned here is what the cover picture later sends as videoId.
    visit.clips = [...(visit.clips ?? []), { fileid, filepath: keepUpload(world, call, 'xunshi').slice(1) }]
    return yes({ id: fileid })
  },
}
