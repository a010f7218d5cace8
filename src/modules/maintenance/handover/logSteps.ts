import { asList } from '@/core/locals'
import { stepsAt } from '@/kit/paper/paperSteps'
import type { LogRow } from './requests'

/** One shift writes and submits the log, the next signs it. `mine`: it is known to wait for the user. */
export function logSteps({ status, createName, signList }: LogRow, { mine }: { mine: boolean }) {
  const signers = asList(signList).map(({ name }) => name)
  const steps = [
    { name: '交班', who: createName },
    { name: '接班签名', who: signers.join('、') },
  ]
  const isSubmitted = String(status) !== '0'
  if (!isSubmitted) return stepsAt(steps, 0, mine)
  // a log that still waits for the user's signature may have those of colleagues
  const isSigned = signers.length > 0 && !mine
  return stepsAt(steps, isSigned ? 2 : 1, mine)
}
