import { decodedTwice } from '@/core/decodedTwice'
import type { Params } from '@/core/http'

/** Assumed: opinion and branch are named as in the newer workflow, and the branch is the code of the decision. */
export const decisionFields = (opinion: string, { through, throughXQ }: Params): Params => ({
  ...decodedTwice({ opinion }),
  flag: through ?? throughXQ,
})
