import { context } from '@/core/context'
import { formatDay, getNowDate, readDate } from '@/core/dates'
import { httpBare, type Request } from '@/core/http'
import { asList } from '@/core/locals'
import { onNewDay } from '@/core/renewal'
import { goto } from '@/core/screens'
import { lineOf } from '@/domain/towers/nearby'
import type { Channel, Tower } from '@/domain/towers/records'
import { keptVisit } from '@/domain/visit/keptVisit'
import type { StoredRecord } from '@/domain/visit/requests'
import type { SignInMemory } from '@/domain/visit/signIn'
import { unlessLost } from '@/kit/load'

/**
 * A channel (`tongdao`) is the corridor under a section of a line: what grows, is built and moves there is patrolled as
 * one object, with one place to check in. The lists hand this record to the check-in, which notes its result in it.
 */
export interface ChannelItem extends Channel, SignInMemory, Pick<Tower, 'basCSection'> {
  dayTaskId?: string
  weekTaskId?: string
  /** Present when the channel comes from a task. */
  taskFlag?: string | number
  /** The user's patrol record of this channel. */
  opid?: string
  /** 0: the record is somebody else's. */
  activeFlag?: string | number
}

/** Opens the report of a problem at a channel. If `channel` does not name its line, `record` may. */
export function reportChannel(channel: ChannelItem, record = channel) {
  const line = [channel, record].map(lineOf).find(({ lineId }) => lineId)
  goto('defectsChannelReport', { item: { ...channel, ...line } })
}

/** One patrol of a channel, as the server keeps it. */
export interface ChannelRecord extends ChannelItem, StoredRecord {
  opid: string
  opuserid: string
  opusername?: string
  /** "0": the check-in is not of today, and no more photos are taken. */
  canPaiZhao?: string | number
  inJdGps?: string
  inWdGps?: string
}

export const recordRequest = (opid?: string): Request => ({
  method: 'post',
  url: '/xunshi/getOlvuJobOpForTdkh',
  params: { id: opid },
})
/** The patrols of a period ("yyyy-MM-dd"), of everybody or of those whose name is given. */
export function channelRecords(from: string, to: string, name = ''): Request {
  const params = { beginIntimeStr: from, endIntimeStr: to, fromApp: 1, opusername: name.trim() ? name : undefined }
  return { method: 'get', url: '/xunshi/getTongdaokanhulist', params }
}

/** Whether the answer to a check-in has arrived: the phone then keeps its `dayTaskId`, if only as an empty text. */
const isAnswered = (opid: string) => keptVisit(opid).read().dayTaskId !== undefined
export const noteAnswered = ({ opid = '', dayTaskId = '' }: ChannelItem) => keptVisit(opid).change({ dayTaskId })
/** Whether the check-in was made on this phone on an earlier day: the server takes no more photos for it. */
export const isOfEarlierDay = ({ opid }: ChannelItem) =>
  !!opid && formatDay(new Date(keptVisit(opid).read().time)) < getNowDate()

/** On a new day the channels of a screen can be checked in at again, also while they cannot be loaded anew. */
export const checkInsEndWithDay = (channels: () => ChannelItem[]) =>
  onNewDay(() => {
    for (const channel of channels().filter(isOfEarlierDay)) channel.opid = undefined
  })

/** The clocks of phone and server may differ by so much. */
const tolerance = 5 * 60_000
/** Looks for the record of a check-in that went out at `since` or later, and whose answer got lost. */
export async function recordSince({ id: channelId, dayTaskId }: ChannelItem, since: Date) {
  const { id, empName } = context.user
  const request = channelRecords(getNowDate(), getNowDate(), empName)
  const recordsOfToday = asList(await unlessLost(httpBare<ChannelRecord[]>(request)))
  const timeOf = (record: ChannelRecord) => readDate(record.intime)?.getTime() ?? 0
  return recordsOfToday.find(
    record =>
      record.id === channelId &&
      record.opuserid === id &&
      timeOf(record) >= since.getTime() - tolerance &&
      (!record.dayTaskId || record.dayTaskId === dayTaskId) &&
      !isAnswered(record.opid),
  )
}
