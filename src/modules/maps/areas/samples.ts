import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  bascTowerAreaList: { params: { item: 'tree' } },
  bascTowerAreaRecordList: { params: { item: 'area-1' } },
  basCTowerAreaRecordReport: { as: 'liwei', params: { item: 'area-1' } },
  basCTowerAreaRecordDerails: { params: { item: 'area-1-record-1' } },
}
