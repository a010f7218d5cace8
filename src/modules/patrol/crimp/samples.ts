import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  daoxianyjgk: { as: 'liwei' },
  daoxianyjgkDetail: { params: { item: { id: 'crimp-1', name: '220kV泉东线(#005,#006)' } } },
}
