import { context } from '@/core/context'
import { metresBetween } from '@/core/distance'
import { setting } from '@/core/locals'
import { getPosition, type Position } from '@/core/position'
import { whenOutdated } from '@/core/renewal'
import { pagedList } from '@/kit/list'
import { reactive } from 'vue'
import { onMovedBetweenLoads } from '../onMovedBetweenLoads'
import { dailyTowers } from './assumed'
import { openTower } from './qianDaoTaskList'
import type { CheckInTarget } from '@/domain/visit/target'

declare module '@/core/locals' {
  interface Settings {
    showTop: boolean
  }
}

declare module '@/core/context' {
  interface Context {
    /** "1": only towers whose spans cross a fast railway, a motorway or an important line (三跨). */
    sankuaid?: string
  }
}

const sortChips = [
  { value: 1, text: '久未巡视' },
  { value: 2, text: '离我最近' },
]

/** While the user stands still, the positions that the phone reports lie up to so many metres apart. */
const standstill = 20

/** The towers around the user, for a patrol without tasks; the list follows him as he walks. */
export function riChangXunShiCtrl({ item = 'zhouqi' }: { item?: 'zhouqi' | 'jiancha' }) {
  const view = reactive({
    /** 1 professional, 2 special patrol. */
    major: 1 as 1 | 2,
    /** The sort chip that is chosen. */
    paixu: undefined as number | undefined,
    onlyCrossing: context.sankuaid === '1',
    /** Whether the chips are offered. */
    filters: setting('showTop') !== false,
  })
  let near: Position | undefined
  /** Where the user has walked to, as the phone has reported it. Without it the first page asks for the position. */
  let walked: Position | undefined
  const list = pagedList<CheckInTarget>(
    async pageNo => {
      // all pages are asked for from one position, or rows would change places between them
      if (pageNo === 1 || !near) near = walked ?? (await getPosition({ approximate: true }))
      walked = undefined
      return dailyTowers(near, pageNo, {
        major: view.major,
        paixu: view.paixu,
        sankuaid: context.sankuaid ?? '',
        jianchaxunshi: item === 'jiancha' ? '2' : '',
      })
    },
    { key: row => row.id },
  )

  // the user or a colleague may have patrolled or reported there
  whenOutdated(() => list.renew())

  onMovedBetweenLoads(list, reported => {
    // a list of professional patrols only follows the user if it is sorted by distance
    if (view.major === 1 && view.paixu !== 2) return
    const { latitude, lontitude } = reported
    if (near && metresBetween(near.latitude, near.lontitude, latitude, lontitude) < standstill) return
    walked = reported
    void list.refresh()
  })

  /** The chips that narrow or sort the list. Where they are not offered, the chosen ones stay: a tap lifts them. */
  function chips() {
    const offered = [
      ...sortChips.map(chip => ({ ...chip, on: view.paixu === chip.value })),
      { value: 3, text: '三跨', on: view.onlyCrossing },
    ]
    return view.major === 1 && view.filters ? offered : offered.filter(chip => chip.on)
  }

  return {
    view,
    list,
    chips,
    active(major: 1 | 2) {
      view.major = major
      // the old rows go at once: a tap on one of them would begin the wrong kind of patrol
      return list.restart()
    },
    /** A tap on a chip. A second tap on a sort chip lifts it. "三跨" (3) can be combined with either of them. */
    changeData(value: number) {
      if (value === 3) {
        view.onlyCrossing = !view.onlyCrossing
        context.sankuaid = view.onlyCrossing ? '1' : ''
      } else {
        view.paixu = view.paixu === value ? undefined : value
      }
      return list.restart()
    },
    open: (row: CheckInTarget) =>
      openTower(row, { richang_type: view.major, jianchaxunshi: item === 'jiancha' ? '2' : undefined }),
  }
}
