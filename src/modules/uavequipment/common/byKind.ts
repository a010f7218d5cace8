import { choose } from '@/core/feedback'
import { type Kind, kindOf } from './assumed'

/** Does something for a row of either kind; where the row does not tell its kind, the user does. */
export async function byKind<T>(row: { orderFlag?: string | number }, run: (kind: Kind) => T) {
  const kind = kindOf(row)
  if (kind) return run(kind)
  const index = await choose('该单据的类型', [{ text: '设备' }, { text: '耗材' }])
  if (index !== undefined) return run(index ? 'consumable' : 'device')
}
