import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const scene = { id: 'sc-1', dutyId: 'pj-1', jobType: '3' }

export const samples: Samples<typeof screens> = {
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
