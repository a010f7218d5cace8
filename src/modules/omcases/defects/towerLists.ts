import { type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { getPosition } from '@/core/position'
import { goto, gotoDetail } from '@/core/screens'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { isUsual } from '@/domain/danger/edition'
import { listScreen, type ListScreen, serverPage } from '@/kit/list'
import { unrefused } from '@/kit/load'

const bySeverity = (screen: ListScreen<DangerRecord>) => Object.assign(screen, { bySeverity: true })
/** The records of a tower, all on one page. A refused renewal leaves the rows that are shown. */
function records(url: string, params: Params | undefined, open: (row: DangerRecord) => void) {
  const screen: ListScreen<DangerRecord> = listScreen({
    title: '风险记录',
    async pages() {
      const page = await serverPage<DangerRecord>(1, { method: 'get', url, params, success: '1', timeout: 15_000 })
      return 'refused' in page && screen.rows.length ? screen.rows : page
    },
    open,
  })
  return bySeverity(screen)
}

async function nearby() {
  const { lontitude, latitude } = await getPosition({ approximate: true })
  // the server takes the GPS position under these names
  const params = { recordJdBaidu: lontitude, recordWdBaidu: latitude }
  return asList(await unrefused<DangerRecord[]>({ method: 'get', url: '/danger/getRecordByDistance', params }))
}

/** The records that `params` asks for; when `from` is 1, those near the phone. */
export function defectsListYJCtrl({ params, from }: { params?: Params; from?: 1 }) {
  function open(row: DangerRecord): void {
    if (isUsual()) gotoDetail('defectsUpgradesShenHeDetail', row.id)
    else if (String(row.dangerRecordType) === '1') goto('dangerRecordDetails', { id: row.id })
    else gotoDetail('defectsShenHeDetailYJ', row)
  }
  if (from === 1) return bySeverity(listScreen({ title: '附近风险', pages: nearby, open }))
  return records('/user/recordListForAll', params, open)
}

/** The records of a tower, whose id is `item`. */
export function towerDefectsListYJCtrl({ item }: { item: string }) {
  const review = isUsual() ? 'defectsShenHeDetail' : 'defectsShenHeDetailYJ'
  return records('/danger/myDefectsList', { recordTower: item }, row => goto(review, { item: row }))
}
