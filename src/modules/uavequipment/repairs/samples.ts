import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'chenfei'
const keeper = 'tianjing'
export const samples: Samples<typeof screens> = {
  repairApply: { as },
  repairNewPage: { as },
  addRepairApply: { as, params: { repairType: '1' } },
  repairDetail: { as, params: { repairId: 'ep-5', repairType: '2' } },
  accidentDetail: { as, params: { repairId: 'ep-1' } },
  wxRecords: { as: keeper },
  wxRecordsPage: { as: keeper },
  djRepair: { as: keeper, params: { repairId: 'ep-4', materialId: 'ed-32' } },
  smDjRepair: { as: keeper },
}
