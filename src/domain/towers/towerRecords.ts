import { alert, busy, openPopup } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'

/** One visit of a tower, as its list of records names it. */
export interface TowerRecord {
  opid: string
  opobjid: string
  opobjname: string
  intime?: string
  opusername?: string
  /** 1 is a professional patrol, all else a specialised one. */
  major?: string | number
  /** 0 is an ordinary patrol, all else one by task. */
  opType?: string | number
}
export interface TowerRecords {
  opList: TowerRecord[]
  ownerList: { ownerName: string }[]
}
type RecordsQuery = { opobjid: string; deptId?: string; startDateStr?: string; endDateStr?: string }

/** The visits of a tower and who looks after it; nothing where the server refuses, which the user is told. */
export async function towerRecords(params: RecordsQuery): Promise<TowerRecords | undefined> {
  const timeout = 150_000
  const answer = await busy('加载中...', () =>
    httpBare<Partial<TowerRecords>>({ method: 'get', url: '/bas/getTowerOpDetail', params, timeout }),
  )
  const { opList, ownerList } = answer
  const refusal = !opList && refusalText(answer)
  if (refusal) return void alert('巡视记录', refusal)
  return { opList: asList(opList), ownerList: asList(ownerList) }
}

export interface RecordsSheet {
  title: string
  records: TowerRecord[]
  /** What its one button says. */
  close: string
  /** A professional patrol is marked as an ordinary one or one by task. */
  withOpType?: boolean
  /** A tap on a record closes the sheet, which returns the record. */
  tappable?: boolean
}
export const showTowerRecords = (sheet: RecordsSheet) =>
  openPopup<TowerRecord>(() => import('./TowerRecordsSheet.vue'), sheet)

/** Lists the visits of a tower; the title names the tower's owners. A tap on a visit opens it to be looked at. */
export async function browseTowerRecords(query: RecordsQuery) {
  const found = await towerRecords(query)
  if (!found) return
  const { opList, ownerList } = found
  const title = ownerList.length
    ? `设备主人:${ownerList.map(owner => `${owner.ownerName ?? ''} `).join('')}`
    : '暂无设备主人'
  const record = await showTowerRecords({ title, records: opList, close: '返回', tappable: true })
  if (!record) return
  const { opid, major, opobjid, opobjname, intime } = record
  const fromOthers = String(major) === '2' ? '1' : undefined
  goto('qianDao', {
    qianDaoTowerParams: { id: opobjid, opId: opid, towerName: opobjname, intime, fromOthers },
    type: '2',
  })
}
