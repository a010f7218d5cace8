import { context } from '@/core/context'
import { loading, showToastTop } from '@/core/feedback'
import { http } from '@/core/http'
import { asList } from '@/core/locals'
import { unrefused, unrefusedBare } from '@/kit/load'
import type { AssumedDeviceMembers } from './assumed'

/** A camera on a tower. */
export interface Device extends AssumedDeviceMembers {
  equipId: string
  name?: string
  towerId?: string
  towerNo?: string
  lineId?: string
  officeId?: string
  /** Who answers for it. */
  equipUserId?: string
  equipUserName?: string
  /** Whether somebody has reported that it sent no picture in this patrol cycle: "0" for no. */
  haveReportFlag?: string | number
}

/** The lines that have devices of the user. */
export async function linesWithDevices() {
  const params = { userId: context.user.id }
  const request = { method: 'get', url: '/trans/findAllLineListForUser', params } as const
  return asList((await unrefusedBare<{ lineList?: { id: string; lineName: string }[] }>(request)).lineList)
}
/** The devices of one line, or of all. */
export async function devicesOf(lineId = '') {
  const params = { lineId, userId: context.user.id }
  return asList(await unrefused<Device[]>({ method: 'get', url: '/trans/findMsEquiplinetxListForUser', params }))
}

/** Has a device take a picture now, and shows what the server says to that. */
export async function zhuaPai(equipid: string) {
  const { flag } = await loading(() => http({ method: 'get', url: '/trans/zhuapai', params: { equipid } }))
  showToastTop(flag ?? '')
}
