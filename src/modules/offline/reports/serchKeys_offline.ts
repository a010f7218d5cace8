import type { Searched } from '@/domain/classification/serchKeys'
import { findSymptoms, haveLibrary } from '@/domain/local/riskLibrary'
import { noLibrary } from '@/domain/offlineReport/localChain'

export const phoneLibrary: Searched = {
  find: findSymptoms,
  lacking: async () => ((await haveLibrary()) ? undefined : noLibrary),
  keeps: true,
}
