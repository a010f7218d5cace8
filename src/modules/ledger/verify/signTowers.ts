import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { goto, onResumed } from '@/core/screens'
import { isLocked, type Tower } from '@/domain/towers/records'
import { unrefused } from '@/kit/load'

/** The towers near a place, or those of a line. The server takes GPS coordinates here as well as Baidu's. */
export async function signTowers(longitudeBaidu: unknown, latitudeBaidu: unknown, more: Params = {}) {
  const params = { longitudeBaidu, latitudeBaidu, userid: context.user.id, ...more } as Params
  return asList(await unrefused<Tower[]>({ method: 'get', url: '/bas/chooseSignTower', params }))
}

/** Runs when the user may have walked on with the phone in his pocket, not after a look at a message. */
export const onWalkedOn = (renew: () => unknown) => onResumed((away = 0) => away > 60_000 && renew())

export const tellLocked = () => alert('温馨提示', '杆塔已被锁定，请联系有关人员解锁!')
/** Opens the map on which a tower is verified; a locked one is left alone. */
export function jiaoyan(tower: Tower) {
  if (isLocked(tower)) return tellLocked()
  goto('ganTaJiaoYan_new', { jiaoyanTower: tower })
}
