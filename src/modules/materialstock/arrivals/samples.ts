import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'tianjing'
const tool = { id: 'wz-belt', mcrId: 'mcr-17', materialName: '全身式安全带', mdName: 'BM2026030100027' }

export const samples: Samples<typeof screens> = {
  sskc: { as },
  scanVisualInspectionInfo: { as },
  materialVisualInspectionInfo: { as, params: { item: tool } },
  dhys: { as },
  dhysAdd: { as },
  dhysInfo: { as, params: { item: 'dhys-1' } },
  dhysSign: { as, params: { item: { id: 'dhys-1', pFlag: '02' } } },
  damageHandleList: { as: 'sunhao' },
  damageHandleForm: { as: 'sunhao', params: { item: { id: 'damage-1' } } },
  materialSign: { as: 'sunhao', params: { item: 'damage-1,MATERIAL_DAMAGE_HANDLE', pFlag: '02' } },
}
