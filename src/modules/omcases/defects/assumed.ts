import type { Params } from '@/core/http'

/** The older workflow is taken to name the opinion and the branch as the newer does, and to branch by the decision. */
export const decisionFields = (opinion: string, { through, throughXQ }: Params): Params => ({
  opinion,
  flag: through ?? throughXQ,
})
