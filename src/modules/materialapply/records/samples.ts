import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const item = { id: 'mcr-1', materialName: '验电器', mdName: 'BM2026030100033' }
export const samples: Samples<typeof screens> = {
  wxjlDetail: { params: { item: { ...item, muserName: '周强', mcontent: '更换伸缩杆' } } },
  wxjltj: { params: { item } },
  wxrk: { as: 'tianjing' },
  jcck: { as: 'tianjing' },
}
