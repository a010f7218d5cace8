import { context } from '@/core/context'
import type { Field } from '@/kit/form'
import { finishWays, permitModes, type Shown } from '../assumed'

/** How the last permit was given, and the last end reported: the next ticket or sheet begins with the same. */
interface Last {
  permitMode?: string
  finishWay?: string
  groupPermitMode?: string
  groupFinishWay?: string
}
declare module '@/core/context' {
  interface Context extends Last {}
}

/** How a permit is given, and an end reported: the two choices, and what of them stands in a paper when it is opened. */
export function agreedWays(permitKept: keyof Last, finishKept: keyof Last) {
  const choice = (key: string, kept: keyof Last, label: string, items: typeof permitModes) =>
    ({
      key,
      label,
      type: 'radio',
      items,
      changed(form) {
        context[kept] = form[key]
      },
    }) satisfies Field<Record<string, string>>
  return {
    permitMode: choice('permitMode', permitKept, '许可方式', permitModes),
    finishWay: choice('finishWay', finishKept, '终结方式', finishWays),
    // a paper that was returned has its own
    of: ({ permitMode, finishWay }: Shown) => ({
      permitMode: permitMode || (context[permitKept] ?? permitModes[0].value),
      finishWay: finishWay || (context[finishKept] ?? finishWays[0].value),
    }),
  }
}
