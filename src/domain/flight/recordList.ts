import { shallowRef } from 'vue'
import { confirm, showToastTop } from '@/core/feedback'
import {
  dangersOf,
  flightPhotos,
  type FlightRecord,
  flights,
  flownOffline,
  isOnRoute,
  isFinished,
} from '@/domain/local/flights'
import { spokenSpan } from '@/kit/dates/format'
import { type Actions, listScreen, type ListScreen, type ListTable, type RowLook } from '@/kit/list'
import type { TickRules } from '@/kit/ticks/ticks'
import { circuits } from './circuits'
import { warnOfReports } from './photoReports'
import { forgetFlightState } from './removal'
import type { UploadEnd } from './upload'

/** A figure over the list: what waits on the phone. */
export interface Waiting {
  label: string
  count: number
  tap?: () => unknown
}
/** A list of the flights that lie on the phone. */
interface RecordListTable extends Pick<
  ListTable<FlightRecord>,
  'title' | 'tabs' | 'open' | 'actions' | 'buttons' | 'corner'
> {
  /** All records of this list, whichever tab shows them. */
  records: () => Promise<FlightRecord[]>
  inTab?: (record: FlightRecord, tab: string) => boolean
  waiting: (records: FlightRecord[], tab: string) => Waiting[] | Promise<Waiting[]>
  /** Whether photos of the record are not on the phone yet. */
  lacksPhotos: (record: FlightRecord) => boolean
  /** Which records can be ticked; left out, all. */
  offered?: TickRules<FlightRecord>['inAll']
  /** A tap refuses a second record of a tower. */
  onePerTower?: boolean
  /** Which records "全选" ticks: all, or those whose photos all have a part. Left out, there is no "全选". */
  inAll?: TickRules<FlightRecord>['inAll']
  /** Each action tells the user itself when nothing is ticked. */
  tickActions: (chosen: FlightRecord[], tab: string, records: FlightRecord[]) => Actions
  /** The flights were made without a network: each is ticked by itself, and the flight app keeps its own state. */
  offline?: boolean
}

/** What the pilot has to do next with a record, or how far it has come. */
function standing(record: FlightRecord, lacksPhotos: boolean, hasDefects: boolean): Pick<RowLook, 'right' | 'tone'> {
  if (!isFinished(record)) return { right: '未完成', tone: 'bad' }
  if (lacksPhotos) return { right: '图片未下载', tone: 'bad' }
  if (record.upload_flag)
    return hasDefects ? { right: '缺陷待上传', tone: 'warn' } : { right: '记录已上传', tone: 'good' }
  return record.photos.noPart ? { right: '部件未指定', tone: 'warn' } : { right: '待上传' }
}
function look(record: FlightRecord, lacksPhotos: boolean, hasDefects: boolean): RowLook {
  const { opobjname, intime, outtime, photos } = record
  return {
    title: opobjname,
    ...standing(record, lacksPhotos, hasDefects),
    lines: [spokenSpan(intime, outtime), `${isOnRoute(record) ? '自主飞行' : '手动飞行'} · 照片${photos.all}张`],
  }
}

/** The list that `RecordsPage.vue` draws. */
export function flightRecordList({ records, inTab, tickActions, ...table }: RecordListTable) {
  const onPhone = shallowRef<FlightRecord[]>([])
  const waiting = shallowRef<Waiting[]>([])
  /** The records that have gone up before a defect was entered from them. */
  let withDefects: string[] = []
  /** Records are partners when one pass has flown them: those of the circuits that share a structure. */
  const samePass = circuits<FlightRecord>(
    () => list,
    record => record.opobjid,
    (record, other) => record.intime === other.intime,
  )

  const list: ListScreen<FlightRecord> = listScreen({
    ...table,
    async pages({ tab }) {
      onPhone.value = await records()
      const sent = onPhone.value.filter(record => record.upload_flag)
      const defects = await Promise.all(sent.map(dangersOf))
      withDefects = sent.flatMap(({ id }, at) => (defects[at].length ? id : []))
      waiting.value = await table.waiting(onPhone.value, tab)
      return onPhone.value.filter(record => inTab?.(record, tab) ?? true)
    },
    tabs: table.tabs && {
      counts() {
        const countOf = (tab: string) => onPhone.value.filter(record => inTab?.(record, tab)).length
        return Object.fromEntries(table.tabs!.items.map(({ code }) => [code, countOf(code)]))
      },
      ...table.tabs,
    },
    row: record => look(record, table.lacksPhotos(record), withDefects.includes(record.id)),
    ticks: {
      key: record => record.id,
      order: 'tap',
      offered: table.offered,
      // a tick also takes the other circuits that were flown in the same pass, and tells the user so
      ...(!table.offline && samePass),
      refuse: (record, chosen) =>
        table.onePerTower && chosen.some(other => other.opobjid === record.opobjid)
          ? '同一杆塔只能选择其中一基'
          : undefined,
      tell: showToastTop,
      inAll: table.inAll,
      refuseAll() {
        const { rows } = list.list
        if (!rows.length || !table.inAll || rows.some(table.inAll)) return
        const mayAssign = rows.some(record => !record.upload_flag)
        return mayAssign ? '有照片未指定部件，请先点开记录指定' : '记录已上传，请逐条勾选'
      },
      withoutAll: !table.inAll,
      actions: (chosen, tab) => tickActions(chosen, tab, onPhone.value),
    },
  })

  /** Loads the list anew, without ticks, after something was done with its records. */
  async function whenFinished() {
    list.ticks!.clear()
    await list.list.renew()
    if (table.offline || onPhone.value.length) return
    // the flight app still needs its state for a flight that was only begun. Such a flight may stand in another list,
    // or belong to a colleague who shares the phone. Flights that were flown offline do not count here
    const othersLeft = (await flights.all()).some(record => !flownOffline(record))
    if (!othersLeft) await forgetFlightState()
  }
  /** After an upload that did not send everything: where the network failed, the ticks stay for the next try. */
  const whenStopped = (end: UploadEnd) => (end === 'brokenOff' ? list.list.renew() : whenFinished())
  /** The record, and its partners. */
  const withCompanions = (record: FlightRecord) => [record, ...samePass.partners(record)]
  return { list, waiting, whenFinished, whenStopped, withCompanions }
}
export type RecordList = ReturnType<typeof flightRecordList>

/** What the question says before these records are deleted, if a report was begun from one of their photos. */
export async function reportsOf(records: FlightRecord[]) {
  const photos = await flightPhotos.all({ opid: records.map(record => record.id) })
  const ofRecord = ({ id }: FlightRecord) => photos.filter(photo => photo.opid === id)
  return records.map(record => warnOfReports(record.opobjid, ofRecord(record))).find(Boolean)
}
/** Whether the pilot wants a record gone so that he can fly its tower again. */
export async function confirmFlyAgain(record: FlightRecord) {
  if (!record.id) {
    showToastTop('数据异常不能进行删除！')
    return false
  }
  return confirm('记录删除', '是否删除当前记录，重新巡视？', { ok: '确认', emphasis: await reportsOf([record]) })
}
export const countPhotos = (records: FlightRecord[], which: 'full' | 'small') =>
  records.reduce((total, { photos }) => total + photos[which], 0)
