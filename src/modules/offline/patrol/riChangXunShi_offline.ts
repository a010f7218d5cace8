import { reactive } from 'vue'
import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { busy, pick, showToastTop } from '@/core/feedback'
import { getPosition, type Position } from '@/core/position'
import { whenOutdated } from '@/core/renewal'
import { companyConfig } from '@/domain/baseData/baseData'
import { type LocalTower, storedTowersNear, towers, towersNamed } from '@/domain/local/towers'
import { type LocalVisit, visitsAtHand } from '@/domain/local/visits'
import { openOfflineReport } from '../reports/openReport'
import { nearestFirst, placeOfList, withDangers } from '@/domain/offlineVisit/listedTowers'
import { pagedList } from '@/kit/list'
import { picturesOf } from './pictures'
import { gotoQianDao, type OfflineTarget } from './target'

export const modes = { 1: '周期巡视', 2: '随手拍' } as const
export type Major = keyof typeof modes
/** The check-in distance, in metres, of a tower that the user has searched for. */
const anywhere = 100_000_000_000
const mostFound = 50

/** A tower with the user's visit there: the open one, or else the last of today. */
function withVisit(tower: LocalTower, allVisits: LocalVisit[]) {
  const visitsHere = allVisits.filter(visit => visit.opobjid === tower.id)
  const visit = visitsHere.find(({ opstatus }) => opstatus === '1') ?? visitsHere.at(-1)
  return { ...tower, opid: visit?.opid, opstatus: visit?.opstatus }
}
/** The towers around the user, and those further away at which he still has to check out. */
async function dailyTowers(position: Position | undefined, major: Major) {
  const allVisits = await visitsAtHand(String(major), getNowDate())
  const rows: LocalTower[] = position ? await storedTowersNear(position) : []
  for (const { opstatus, opobjid: id = '', opobjname, opno } of allVisits) {
    if (opstatus !== '1' || rows.some(row => row.id === id)) continue
    rows.push((await towers.one({ id })) ?? { id, tower_name: opobjname, tower_no: opno })
  }
  const withVisits = rows.map(row => withVisit(row, allVisits))
  // "以": the distances read "50米以内"; the sheet of `search` has the shorter "50米内"
  const listed = nearestFirst(await withDangers(withVisits, row => row.id), position, '以')
  const showsPhotos = (await companyConfig('xunshi_show_pic')) === '1'
  return Promise.all(listed.map(async row => ({ ...row, xunjianPics: showsPhotos ? await picturesOf(row.opid) : [] })))
}

/** The towers around the user, for a patrol without tasks or, opened with "zx", for spot photos. */
export function riChangXunShi_offlineCtrl({ item }: { item?: string }) {
  const view = reactive({ major: (item ? 2 : 1) as Major, text: '' })
  let currentPosition: Position | undefined
  const place = placeOfList(quiet => getPosition({ quiet }).catch(() => context.lastPosition))
  const list = pagedList(async () => {
    currentPosition = await place.at()
    return dailyTowers(currentPosition, view.major)
  })
  whenOutdated(() => place.renewing(list.renew))

  /** Who notices one more thing at a tower makes another spot visit there: finished ones are read in the records. */
  function open({ opid, ...row }: OfflineTarget & { opstatus?: string }) {
    const goesOn = view.major === 1 || row.opstatus === '1'
    gotoQianDao({ ...row, opid: goesOn ? opid : undefined, richang_type: view.major, opType: 0 })
  }
  async function search() {
    const text = view.text.trim()
    if (!text) return
    const tower_list = await busy('加载中...', async () => {
      currentPosition ??= await getPosition()
      return nearestFirst(await towersNamed(text, currentPosition, mostFound), currentPosition, '')
    })
    if (!tower_list.length) return showToastTop('没有找到杆塔')
    const tower = await pick('', tower_list, row => `${row.tower_name}(${row.distance})`)
    if (!tower) return
    // the distance of a tower without coordinates is NaN
    if (!(tower.distanceNum < anywhere)) return showToastTop('所选杆塔距离太远,不可签到')
    const allVisits = await visitsAtHand(String(view.major), getNowDate())
    open({ ...withVisit(tower, allVisits), qiandaodistance: anywhere })
  }
  function active(major: Major) {
    view.major = major
    return list.restart()
  }
  return { view, list, active, search, open, gotoDefectsReport: openOfflineReport }
}
