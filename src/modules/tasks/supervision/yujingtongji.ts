/*
 * Leads from the owners with due towers to one owner's towers and on to the patrols of one tower.
 * The month strip and the filter shape the requests of the first screen. Each tap then hands the
 * tapped row, the first day of the month and the `major` to the next screen, so the two lower
 * screens need no period or filter of their own.
 */
import { context } from '@/core/context'
import { goto } from '@/core/screens'
import { asChoices, type Office, officesBelow } from '@/domain/pick/offices'
import { spokenTime } from '@/kit/dates/format'
import { monthStrip } from '@/kit/dates/monthStrip'
import { listFilter } from '@/kit/filter/listFilter'
import { listScreen, serverPage, whileFull } from '@/kit/list'
import type { TowerPatrol, WarnedOwner, WarnedTower } from './assumed'
import { countLine, majorItems, majors, warnedTowerLook, warnedTowers } from './warnings'

/** The kinds of teams, by their `shudihua`. */
const teamKinds = ['专业', '属地', '群众'].map((label, value) => ({ label, value: String(value) }))

/** How many towers of each owner are due in a month. */
export function yujingtongjiCtrl() {
  const period = monthStrip(undefined, { remembersTap: true })
  // Kept from `offers` for `search`: the form holds just the id of the chosen team, and its
  // `shudihua` is looked up here. Until the teams have come, no kind is found.
  let unitList: Office[] | undefined
  /** The kind of the chosen team. Only first pages are asked for with it, until another month is chosen. */
  let kindOfTeam: string | undefined
  const filter = listFilter(
    [
      { key: 'major', label: '巡视类型', items: majorItems, withoutAll: true, cleared: '1' },
      {
        key: 'unitid',
        label: '班组',
        optional: true,
        async offers() {
          unitList = await officesBelow()
          return unitList && asChoices(unitList)
        },
      },
      { key: 'shudihua', label: '班组类别', items: teamKinds },
    ],
    {
      start: { major: '1' },
      resetSearches: true,
      // With no team chosen, or one that is not in `unitList`, this clears the kind of the team
      // chosen before.
      search(): void {
        kindOfTeam = unitList?.find(({ id }) => id === filter.form.unitid)?.shudihua
      },
    },
  )
  // A function, since the month can change while the screen is open: "2024-05" gives "2024-05-01".
  const startDateStr = () => `${period.yearMonth}-01`
  period.onChoice(() => (kindOfTeam = undefined))

  return listScreen<WarnedOwner>({
    title: '预警统计',
    period,
    filter,
    // `major` is taken out because it chooses the address below and is not sent; `shudihua`
    // because it gets a fallback.
    pages({ pageNo, conditions: { major, shudihua, ...chosen } }) {
      // A kind chosen in the filter wins, even "0", which is a non-empty string. Without one, a
      // team of kind "1" sends "1" with page 1 and 0 with page 2.
      const params = {
        userId: context.user.id,
        startDateStr: startDateStr(),
        ...chosen,
        shudihua: shudihua || (pageNo === 1 && kindOfTeam) || 0,
      }
      const url = major === '2' ? '/xunshi/olvuTowerOwnerZXList' : '/xunshi/olvuTowerOwnerZYList'
      const paging = whileFull(20, { names: ['currentPage', 'pageNum'] })
      return serverPage(pageNo, { method: 'post', url, params, success: '1', paging })
    },
    row: owner => ({ title: owner.ownerName, right: countLine('待巡', owner.count, '基'), lines: [owner.unitname] }),
    // Month and `major` are read at the tap, so the next screen gets what is chosen then.
    open: owner =>
      goto('yujingtongjiOwner', { owner, startDateStr: startDateStr(), major: String(filter.params().major) }),
  })
}

export const yujingtongjiOwnerCtrl = ({
  owner,
  startDateStr,
  major,
}: {
  owner: WarnedOwner
  startDateStr: string
  major: string
}) =>
  listScreen<WarnedTower>({
    title: `${owner.ownerName ?? '设备主人'} ${startDateStr.slice(0, 7)}`,
    tabs: { items: majors, first: major },
    pages: ({ tab }) => warnedTowers(tab, { ownerId: owner.ownerId, startDateStr, unitid: owner.unitid }),
    row: warnedTowerLook,
    // Passes on the tab that is open now, which may differ from the `major` that this screen
    // started with.
    open: (tower, tab) => goto('yujingtongjiTower', { tower, dateStr: startDateStr, major: tab }),
  })

export const yujingtongjiTowerCtrl = ({
  tower,
  dateStr,
  major,
}: {
  tower: WarnedTower
  dateStr: string
  major: string
}) =>
  listScreen<TowerPatrol>({
    title: tower.towerName ?? '杆塔详情',
    pages({ pageNo }) {
      const params = { dateStr, major, towerId: tower.towerId, inspectcyclemajor: tower.inspectcyclemajor }
      return serverPage(pageNo, { method: 'get', url: '/xunshi/towerDetail', params, success: '1' })
    },
    row: patrol => ({ title: spokenTime(patrol.intime), right: patrol.opusername }),
  })
