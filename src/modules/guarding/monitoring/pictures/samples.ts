import type { Samples } from '../../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  transPictureDetail: { params: { equipid: 'cam-l-qd-001' } },
  messagePush: { params: { item: { equipid: 'cam-l-qd-001', filepath: '/monitoring/clear.svg' } } },
}
