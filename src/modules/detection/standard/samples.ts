import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  olvuDetectionCjgcForm: { params: { entry: { id: 'jc-CJGC-1', show: '1' } } },
  olvuDetectionDtjcForm: { params: { entry: { id: 'jc-DTJC-1', show: '2' } } },
  olvuDetectionYmjcForm: { params: { entry: { id: 'jc-YHMDJC-1', show: '2' } } },
}
