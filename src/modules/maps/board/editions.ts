import { context } from '@/core/context'
import type { Playback, TrackFix } from '@/domain/maps/dayTrack'
import { staffKindOf } from '@/domain/maps/staff'
import type { FieldMap, MapLayer } from '@/kit/map/map'
import { towersWithWindows } from '../shared/towerWindow'
import type { BoardMark } from './marks'
import { personLines, type StaffRules } from './staff'
import { cityTowers } from './towers'

export interface Towers {
  marks: MapLayer
  queryTowerByDrag(point: { x: number; y: number }): Promise<boolean | void>
}
/** What differs between the city's board and the province's, apart from their controls. */
export interface Edition<T extends Towers> extends StaffRules {
  zoom: number
  towers: (map: FieldMap) => T
  playback: Playback
}

/** The labels along a day's track: the times of its first and last position, and about one in each half hour. */
export function halfHourLabels(fixes: TrackFix[]) {
  let lastLabelled: string | undefined
  return fixes.map(({ dwsj = '' }, index) => {
    // "09:2" or "09:5": of the positions from 09:20 to 09:29, or from 09:50 to 09:59, the first gets a label
    const tenMinutes = / (\d\d:[25])/.exec(dwsj)?.[1]
    const isEnd = index === 0 || index === fixes.length - 1
    const isLabelled = isEnd || (tenMinutes && tenMinutes !== lastLabelled)
    lastLabelled = tenMinutes ?? lastLabelled
    // date and time in one line would be a third of the map wide
    return isLabelled ? dwsj.replace(' ', '\n') : ''
  })
}

export const city: Edition<ReturnType<typeof cityTowers>> = {
  zoom: 14,
  belonging: ({ company, userType }) => ({ companyId: company?.id, deptId: company?.officeId, userType }),
  ownBelonging() {
    const { companyId, deptId, office } = context.user
    return { companyId, deptId, userType: office?.shudihua }
  },
  kindOf: ({ userType }) =>
    (['zhuanye_items', 'shudi_items', 'quzhong_items'] as const)[Number(userType)] ?? 'zhuanye_items',
  content: (person): BoardMark => ({
    typeFlag: person.type === 'user' ? '3' : '4',
    id: person.id,
    name: person.empName,
    title: person.empName,
    lines: personLines(person),
    jdgps: person.loc.lng,
    wdgps: person.loc.lat,
    mobileNum: person.mobileNumber,
    person,
  }),
  towers: cityTowers,
  playback: { labels: halfHourLabels, labelColor: '#08efca' },
}

export const province: Edition<ReturnType<typeof towersWithWindows>> = {
  zoom: 7,
  belonging: ({ groupId }) => ({ companyId: groupId }),
  ownBelonging: () => ({}),
  kindOf: ({ positionId }) => staffKindOf(positionId),
  content: (person, go) => ({
    title: person.empName,
    lines: personLines(person),
    links: [{ text: '查看轨迹>>>', go }],
  }),
  towers: towersWithWindows,
  playback: { keepsWindow: true },
}
