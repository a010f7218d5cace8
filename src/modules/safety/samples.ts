import type { Samples } from '../../../test/samples'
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

  xunshiSbChakan: { params: { item: { id: 'sr-6', type: '1', remark: '泉东线夜间巡视', status: '1' } } },

  olvuJobProjectList: { as: 'sunhao' },
  addProject: { as: 'sunhao' },
  modifyProject: { as: 'sunhao', params: { item: 'pj-1' } },
  olvuJobSenceList1: { params: { item: 'pj-1' } },
  addScene: { params: { item: 'pj-1' } },
  modifyScene: { params: { item: 'sc-2' } },
  sceneDetails: { params: { item: 'sc-2' } },
  olvuJobDayReportList1: { as: 'zhouqiang', params: { item: scene } },
  addDayReport: { as: 'zhouqiang', params: { item: scene } },
  modifyDayReport: { as: 'zhouqiang', params: { item: 'dr-1', scene } },
  dayReportDetails: { params: { item: 'dr-1' } },
}
