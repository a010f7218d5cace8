import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  wjlist: { params: { item: { id: 'new-line-1', linename: '220kV泉北线' }, type: '1' } },
  wjsh: { as: 'sunhao', params: { wjItem: { id: 'document-1', status: '2' } } },
}
