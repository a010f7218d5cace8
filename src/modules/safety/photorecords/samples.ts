import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  xunshiSbChakan: { params: { item: { id: 'sr-6', type: '1', remark: '泉东线夜间巡视', status: '1' } } },
}
