import { asList } from '@/core/locals'
import { stepsAt } from '@/kit/paper/paperSteps'
import type { LogRow } from './requests'

/** One shift writes and submits the log, the next signs it. `mine` when it is known to wait for the user. */
export function logSteps({ status, createName, signList }: LogRow, mine: boolean) {
  const signers = asList(signList).map(({ name }) => name)
  const steps = [
    { name: '交班', who: createName },
    { name: '接班签名', who: signers.join('、') },
  ]
  return stepsAt(steps, String(status) === '0' ? 0 : signers.length && !mine ? 2 : 1, mine)
}
