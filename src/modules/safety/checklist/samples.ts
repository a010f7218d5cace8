import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const scene = { id: 'sc-1', dutyId: 'pj-1', jobType: '3', controlMeasures: '设专人监护，禁止在吊臂下停留' }

export const samples: Samples<typeof screens> = {
  aqgkRecordDetails: { params: { item: 'sr-1' } },
  aqgkRecordModify: { params: { item: 'sr-2' } },
  aqgkDetails: { params: { item: 'sr-4' } },
  olvuJobRecordList1: { params: { item: scene } },
  addJobRecord: { params: { item: scene } },
  aqgkDetails2: { params: { item: 'sr-5', scene } },
  aqgkModify: { params: { item: 'sr-5', scene } },
}
