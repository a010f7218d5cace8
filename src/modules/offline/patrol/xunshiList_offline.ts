/*
 * Shows the user's stored visits, first as a count per day and from there as a list with photos
 * and upload state. A tapped day travels to the second screen as `item` and narrows its list;
 * without it, that screen shows all of the user's visits.
 */
import { backOrGoto, goto } from '@/core/screens'
import { groupsOf } from '@/domain/local/towerGroups'
import { type LocalVisit, myVisits, type VisitDay, visitDays, visits } from '@/domain/local/visits'
import { spokenTime } from '@/kit/dates/format'
import { listScreen, type ListScreen } from '@/kit/list'
import { picturesOf } from './pictures'

/** How many visits the phone holds of each day. */
export const lishijilu_offlineCtrl = () =>
  listScreen<VisitDay>({
    title: '历史记录',
    pages: visitDays,
    row: day => ({ title: spokenTime(day.intime), right: `${day.nums}条` }),
    open: item => goto('lishiDetail_offline', { item }),
  })

async function entryOf({ opid, opno, opobjid: id = '', opobjname, opstatus, intime, remark, ...visit }: LocalVisit) {
  const [groups, xunjianPics] = await Promise.all([groupsOf(id), picturesOf(opid)])
  const tower = { id, tower_no: opno, tower_name: opobjname, ttshCount: groups.length }
  return { ...tower, opid, opstatus, intime, kind: kindOf(visit), sent: remark === '1', xunjianPics }
}
const kinds: Record<string, string> = { 0: '日常巡视', 1: '任务巡视', 2: '特殊巡视' }
/**
 * Spot photos are recognised before `op_type` is looked at. An unknown `op_type` gives undefined,
 * which the row's second line filters out.
 */
const kindOf = ({ sspflag, op_type = '' }: Partial<LocalVisit>) => (sspflag === '1' ? '随手拍' : kinds[op_type])

type Entry = Awaited<ReturnType<typeof entryOf>>
const isWaiting = ({ opstatus, sent }: Entry) => opstatus === '2' && !sent
function stateOf({ opstatus, sent }: Entry) {
  // An open visit is under way whatever `sent` says; only finished ones are told apart by their
  // upload.
  if (opstatus !== '2') return '巡视中'
  return sent ? '已上传' : '待上传'
}

/** The user's visits with their photos: all, or those of one day. */
export function xunshiList_offlineCtrl({ item }: { item?: VisitDay }) {
  const screen: ListScreen<Entry> = listScreen({
    title: item?.intime ?? '巡视记录',
    async pages() {
      const allVisits = await visits.all(myVisits())
      // `item.intime` is a day and serves as a prefix: '2026-12-24' matches '2026-12-24 09:12:00'.
      // Visits without a check-in time drop out.
      const shown = item ? allVisits.filter(visit => visit.intime?.startsWith(item.intime)) : allVisits
      return Promise.all(shown.map(entryOf))
    },
    row: visit => ({
      title: visit.tower_name,
      right: stateOf(visit),
      tone: visit.sent ? 'good' : 'warn',
      lines: [
        `签到时间 ${spokenTime(visit.intime)}`,
        [visit.kind, visit.ttshCount && '同塔多回'].filter(Boolean).join(' · '),
      ],
    }),
    // Offered only while a finished visit still waits for its upload.
    buttons: () => [screen.rows.some(isWaiting) && { label: '去上传', look: 'main', run: () => backOrGoto('offLine') }],
  })
  return screen
}
