import type { Params } from '@/core/http'
import { goto } from '@/core/screens'
import type { Line, Tower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { type Asked, listScreen } from '@/kit/list'
import { ledgerPage } from '../ledgerPage'
import { forgetPeriod } from '@/domain/statistics/period'
import { type PatrolRecord, type ProblemNote, recordsOf, type StationFigures } from '../map/records'

/** What a list is about: a station, a tower, a line, a period. What is not given does not count. */
interface TzScope {
  tjdeptId?: string
  tjTower?: string
  xsTjLineId?: string
  jcRwBeginCreateDate?: string
  jcRwEndCreateDate?: string
}

interface Person {
  empName?: string
  positionName?: string
  officeName?: string
  mobileNumber?: string
}
type InStation<R> = R & { officeName?: string }

const named = (key: string, label: string): Condition => ({ key, label, encode: 'uri' })

/** A station's records of one kind, which `tjtype` names. */
const ofStation = <R>(asked: Asked, tjtype: number, { tjdeptId = '' }: TzScope, params?: Params) =>
  ledgerPage<R>(
    '/dsjTzTj/getTztjYjzInfoDetailByYjz',
    asked,
    { tjtype, jgid: tjdeptId, ...params },
    { method: 'get', success: '1' },
  )

// The lists below show the records that the figures of the statistics panels count.

export function deptListCtrl() {
  // whoever opens the list of stations begins a new look at the figures
  forgetPeriod()
  return listScreen<StationFigures>({
    title: '运检站列表',
    filter: listFilter([named('officeName', '运检站名称')]),
    // the answer has neither a status nor a count, so there is never a second page
    pages: asked => ledgerPage('/dsjTzTj/getTztjYjzInfo', asked, {}, { method: 'get', success: null }),
    row: row => ({
      title: row.officeName || '运检站',
      lines: [
        [
          row.linecou !== undefined && `线路${row.linecou}条`,
          row.towercou !== undefined && `杆塔${row.towercou}基`,
          row.usercou !== undefined && `人员${row.usercou}人`,
        ]
          .filter(Boolean)
          .join(' · '),
      ],
    }),
    open: row => goto('deptTzTj', { item: { type: 'office', officeIds: row.officeId } }),
  })
}

export const lineListCtrl = (scope: TzScope) =>
  listScreen<InStation<Line>>({
    title: '线路列表',
    filter: listFilter([named('lineName', '线路名称')]),
    pages: asked => ofStation(asked, recordsOf.lines, scope),
    row: row => ({ title: row.lineName, right: row.voltageGradeStr, lines: [row.officeName] }),
    open: row => goto('lineTzTj', { item: { type: 'line', lineIds: row.id } }),
  })

export const towerTzListCtrl = (scope: TzScope) =>
  listScreen<InStation<Tower>>({
    title: '杆塔列表',
    filter: listFilter([
      named('lineName', '线路名称'),
      { key: 'towerNo', label: '杆塔编号', encode: 'escape', sticky: true },
    ]),
    pages: asked => ofStation(asked, recordsOf.towers, scope),
    row: row => ({ title: row.towerName, lines: [row.officeName] }),
    open: row => goto('towerTzTj', { item: { type: 'tower', towerIds: row.id } }),
  })

export const userTzListCtrl = (scope: TzScope) =>
  listScreen<Person>({
    title: '人员列表',
    filter: listFilter([named('opusername', '姓名')]),
    pages: asked => ofStation(asked, recordsOf.staff, scope),
    row: row => ({ title: row.empName, right: row.positionName, lines: [row.officeName, row.mobileNumber] }),
  })

export const xsTzListCtrl = (scope: TzScope) =>
  listScreen<PatrolRecord & { towerName?: string }>({
    title: '杆塔巡视列表',
    pages: asked => ofStation(asked, recordsOf.patrols, scope, { id: scope.tjTower ?? '' }),
    row: row => ({
      title: row.towerName,
      right: row.opusername,
      lines: [
        row.intimeStr && `签到：${spokenTime(row.intimeStr)}`,
        row.outtimeStr && `签退：${spokenTime(row.outtimeStr)}`,
      ],
    }),
  })

export function scribblingsTzListCtrl(scope: TzScope) {
  const params = {
    towerId: scope.tjTower ?? '',
    lineId: scope.xsTjLineId ?? '',
    beginDiscoveryTime: scope.jcRwBeginCreateDate ?? '',
    endDiscoveryTime: scope.jcRwEndCreateDate ?? '',
  }
  return listScreen<ProblemNote>({
    title: '问题记录列表',
    pages: asked => ledgerPage('/dsjTzTj/getScribblingsByLineOrTower', asked, params, { method: 'get' }),
    row: row => ({
      title: row.towerName,
      right: spokenTime(row.discoveryTime),
      lines: [row.qtRemarks, row.qtSourceStr],
    }),
  })
}
