import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'tianjing'
export const samples: Samples<typeof screens> = {
  uavScanBind: { as },
  uavMaterialArea: { as },
  addNewArea: { as },
  materialInsurance: { as, params: { item: 'SN2600021' } },
}
