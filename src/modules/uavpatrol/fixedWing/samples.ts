import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const ofPlan = {
  as: 'gaolin',
  params: { item: { id: 'wing-4', name: '220kV泉东线021-040号通道巡视', workUserId: 'u-gaolin' } },
}

export const samples: Samples<typeof screens> = {
  provinceFixPlanDayRecord: ofPlan,
  provinceFixPlanDayRecordAdd: ofPlan,
  provinceFixPlanDayRecordDetail: { as: 'gaolin', params: { item: { id: 'wing-flight-1' } } },
}
