import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  tzgtlb: { params: { lineId: 'l-ds' } },
  ytyz: { params: { lineId: 'l-ds', towerId: 'l-ds-003', name: '110kV东山线 003' } },
}
