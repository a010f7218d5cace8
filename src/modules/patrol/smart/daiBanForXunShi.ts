import { context } from '@/core/context'
import { getPosition, type Position } from '@/core/position'
import { whenOutdated } from '@/core/renewal'
import { goHome, gotoDetail } from '@/core/screens'
import { pagedList, serverPage, whileFull } from '@/kit/list'
import { toDoMenu } from '@/domain/menus/toDoMenu'
import { gotoQianDao, patrolKindOf, type PatrolEntry, travelToTower } from '@/domain/towers/patrolEntry'
import type { TowerDanger } from '@/domain/visit/target'
import { openReport, openTowerRisks } from '@/domain/visit/towerLinks'

/** A tower or a channel near the user where patrol work waits or runs. */
export interface ToDoRow extends PatrolEntry {
  /** "0": the open patrol was begun on an earlier day. */
  todayFlag?: string | number
  workTypeStr?: string
  workContentStr?: string
  /** How many risk records the tower has. */
  countRecord?: string | number
  /** Where the check-in was made. */
  opAddr?: string
  /** `picType` is "1" for a photo of the check-in, "2" of the patrol, "3" of the check-out. */
  xunjianPics?: { filepath: string; picType: string | number }[]
}
export const isChannel = (row: ToDoRow) => String(row.objType) !== '1'

const is = (value: unknown, code: string) => String(value) === code
/** What is to be done there. Supervision ("2") is not named. */
const content = ({ workContent, workContentStr }: ToDoRow) => !is(workContent, '2') && workContentStr

/** What two of the editions show of a row. */
const sharedLook = {
  distance: () => undefined,
  badge: (row: ToDoRow) => (isChannel(row) ? '通道' : '杆塔'),
  about: (row: ToDoRow) => [
    !isChannel(row) && patrolKindOf(row),
    // "4": `patrolKindOf` has named it already, as special or as supervision
    !isChannel(row) && !is(row.workType, '4') && row.workTypeStr,
    content(row),
  ],
}
const sixAtATime = whileFull(6, { names: ['currentPage', 'pageNum'] })
const openUpgraded = ({ id }: TowerDanger) => gotoDetail('defectsUpgradesShenHeDetail', id)

/** The list has three editions; a deployment uses one of them. */
const editions = {
  daiBanForXunShiUpgrades: {
    tabs: 'upgraded' as const,
    pages: { success: null, paging: sixAtATime },
    badge: (row: ToDoRow) => (isChannel(row) ? '通道' : row.workTypeStr),
    // the badge does not tell a supervision from a special patrol
    about: (row: ToDoRow) => [is(row.workContent, '2') ? patrolKindOf(row) : content(row)],
    distance: (row: ToDoRow) => row.distance,
    report: (row: ToDoRow) => openReport(row),
    danger: openUpgraded,
  },
  daiBanForXunShi: {
    tabs: 'first' as const,
    pages: { success: '0', paging: sixAtATime },
    ...sharedLook,
    report: (row: ToDoRow) => openReport(row),
    danger: openUpgraded,
  },
  daiBanForXunShiYJ: {
    tabs: 'om' as const,
    pages: { success: '0' },
    ...sharedLook,
    // `isXunShiFlag`: the report comes from a patrol
    report: (row: ToDoRow) => gotoDetail('defectsReport', Object.assign(row, { isXunShiFlag: 1 })),
    danger: ({ id }: TowerDanger) => gotoDetail('defectsDetail', id),
  },
}
export type ToDoEdition = keyof typeof editions

/** The phone's position. After a check-out (`yasnhiforrenwu`) the phone gets a moment before it is asked again. */
async function position() {
  if (context.yasnhiforrenwu) {
    context.yasnhiforrenwu = false
    await new Promise(resolve => setTimeout(resolve, 500))
  }
  return getPosition({ approximate: true })
}

export function daiBanForXunShiCtrl(name: ToDoEdition) {
  const { tabs, pages, badge, about, distance, report, danger } = editions[name]
  const menu = toDoMenu(tabs, name)
  let near: Position | undefined
  const list = pagedList<ToDoRow>(async currentPage => {
    // the counts were loaded at the opening: only later loads of this edition renew them
    if (near && name === 'daiBanForXunShi') void menu.getDaiBanShuLiang()
    // all pages are asked for from one position, or rows would change places between them
    if (currentPage === 1 || !near) near = await position()
    return serverPage(currentPage, {
      method: 'get',
      url: '/xunshi/chooseTowerForDaiBan',
      params: { opuserid: context.user.id, longitudeBaidu: near.lontitude, latitudeBaidu: near.latitude },
      ...pages,
    })
  })
  whenOutdated(() => list.renew())

  return {
    menu,
    list,
    /** The kind of work, in a few words. */
    about: (row: ToDoRow) => [badge(row), ...about(row)],
    /** How far away a row is; undefined in the editions that do not show it. */
    distance,
    gotoQianDao(row: ToDoRow) {
      // a professional patrol; the list has brought the tower's dangers
      if (!isChannel(row)) Object.assign(row, { major: '1', notQueryDanger: true })
      // "1": a dispatched task, which stays closed while a colleague is at it
      gotoQianDao(row, '1', { channel: isChannel(row) })
    },
    daohang: travelToTower,
    gotoDefectsReport: report,
    gotoDefectsList: (row: ToDoRow) => openTowerRisks(row.id, { om: false }),
    gotoDangerDetails: danger,
    gotoIndex: goHome,
  }
}
