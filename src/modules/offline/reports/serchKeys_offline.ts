import { type SearchParams, serchKeysCtrl } from '@/domain/classification/serchKeys'
import { findSymptoms, haveLibrary } from '@/domain/local/riskLibrary'
import { noLibrary } from '@/domain/offlineReport/localChain'

export const serchKeysOfflineCtrl = (params: SearchParams) =>
  serchKeysCtrl(params, {
    find: findSymptoms,
    lacking: async () => ((await haveLibrary()) ? undefined : noLibrary),
    keeps: true,
  })
