import { confirm } from '@/core/feedback'
import { phone } from '@/plugins/phone'

/**
 * For a decision of which the server cannot be asked whether it has it. After an attempt without an answer it may, and a
 * second one would decide the next step too: the user is offered `toList`, which shows how it stands. Nothing is
 * answered when he goes there.
 */
export function decideOnce(toList: () => unknown) {
  let unsure = false
  return async <T>(send: () => Promise<T>): Promise<T | undefined> => {
    const text = '上次提交没有收到答复，可能已经办理。请先到列表中核对，以免重复办理。'
    if (unsure && (await confirm('提示', text, { ok: '返回列表', cancel: '再次提交' }))) return void toList()
    unsure = phone.networkType() !== 'none'
    const answer = await send()
    unsure = false
    return answer
  }
}
