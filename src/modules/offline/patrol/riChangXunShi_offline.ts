import { reactive } from 'vue'
import { getNowDate } from '@/core/dates'
import { busy, pick, showToastTop } from '@/core/feedback'
import { getPosition, type Position } from '@/core/position'
import { onShown } from '@/core/screens'
import { companyConfig } from '@/domain/baseData/baseData'
import { type LocalTower, nearbyTowers, towers, towersNamed } from '@/domain/local/towers'
import { type LocalVisit, visitsAtHand } from '@/domain/local/visits'
import { openOfflineReport } from '@/domain/offlineReport/openReport'
import { nearestFirst, withDangers } from '@/domain/offlineVisit/listedTowers'
import { pagedList } from '@/kit/list/pagedList'
import { picturesOf } from './pictures'
import { gotoQianDao, type OfflineTarget } from './target'

export const modes = { 1: '周期巡视', 2: '随手拍' } as const
export type Major = keyof typeof modes
/** A tower that was searched for can be checked in at from anywhere. */
const anywhere = 100_000_000_000
const mostFound = 50

/** With the visit that is under way there, else with the last one of today. */
function withVisit(tower: LocalTower, made: LocalVisit[]) {
  const visitsHere = made.filter(visit => visit.opobjid === tower.id)
  const visit = visitsHere.find(({ opstatus }) => opstatus === '1') ?? visitsHere.at(-1)
  return { ...tower, opid: visit?.opid, opstatus: visit?.opstatus }
}
/** The towers around the user, and those anywhere at which he still has to check out. */
async function dailyTowers(at: Position, major: Major) {
  const made = await visitsAtHand(String(major), getNowDate())
  const rows: LocalTower[] = await nearbyTowers(at)
  for (const { opstatus, opobjid: id = '', opobjname, opno } of made) {
    if (opstatus !== '1' || rows.some(row => row.id === id)) continue
    rows.push((await towers.one({ id })) ?? { id, tower_name: opobjname, tower_no: opno })
  }
  const visited = rows.map(row => withVisit(row, made))
  const listed = nearestFirst(await withDangers(visited, row => row.id), at, '以')
  const showsPhotos = (await companyConfig('xunshi_show_pic')) === '1'
  return Promise.all(listed.map(async row => ({ ...row, xunjianPics: showsPhotos ? await picturesOf(row.opid) : [] })))
}

/** The towers around the user, for a patrol without tasks or, opened with "zx", for spot photos. */
export function riChangXunShi_offlineCtrl({ item }: { item?: string }) {
  const view = reactive({ major: (item ? 2 : 1) as Major, text: '' })
  let currentPosition: Position | undefined
  const list = pagedList(async () => {
    currentPosition = await getPosition()
    return dailyTowers(currentPosition, view.major)
  })
  onShown(() => list.renew())

  const open = (row: OfflineTarget) => gotoQianDao({ ...row, richang_type: view.major, opType: 0 })
  async function search() {
    const text = view.text.trim()
    if (!text) return
    const tower_list = await busy('加载中...', 60_000, async () => {
      const at = (currentPosition ??= await getPosition())
      return nearestFirst(await towersNamed(text, at, mostFound), at, '')
    })
    if (!tower_list.length) return showToastTop('没有找到杆塔')
    const tower = await pick('', tower_list, row => `${row.tower_name}(${row.distance})`)
    if (!tower) return
    if (!(tower.distanceNum < anywhere)) return showToastTop('所选杆塔距离太远,不可签到')
    open({ ...withVisit(tower, await visitsAtHand(String(view.major), getNowDate())), qiandaodistance: anywhere })
  }
  function active(major: Major) {
    view.major = major
    return list.restart()
  }
  return { view, list, active, search, open, gotoDefectsReport: openOfflineReport }
}
