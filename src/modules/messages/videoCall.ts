import { context } from '@/core/context'
import { loading, showToastTop } from '@/core/feedback'
import { http } from '@/core/http'
import { videoCall } from '@/plugins/call'

/** How the server's record of a call stands. */
export const callState = { waiting: '1', answered: '2', ended: '3' }

/**
 * Runs a video call: each side sends its own stream to the stream server and plays the other's. When the call has
 * ended, its record is closed. A call that broke off leaves the record as it is.
 */
export async function openVideoIM(ownId: string, otherId: string, recordId: string) {
  const { sys_rtmp_server: server = '', sys_rtmp_bufferTime, sys_rtmp_maxBufferTime } = context
  // a native screen lies in front of the client until the call ends
  context.isDaohang = true
  const end = await videoCall(server + otherId, server + ownId, sys_rtmp_bufferTime, sys_rtmp_maxBufferTime).catch(
    () => 'failed',
  )
  const params = { id: recordId, status: callState.ended }
  if (end === 'ok') await http({ method: 'post', url: '/im/updateIMRecord', params })
}

/** Calls a colleague; the server invites him with a message. */
export async function startVideoIM(callerId: string, calledId: string) {
  const params = { formUser: callerId, toUser: calledId }
  const { t, flag } = await loading(() => http<{ id?: string }>({ method: 'get', url: '/im/saveIMRecord', params }))
  if (!t?.id) return showToastTop(flag || '呼叫失败，请稍后再试')
  await openVideoIM(callerId, calledId, t.id)
}
