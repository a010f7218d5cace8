import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  olvuScribblings: { as: 'liwei' },
  olvuScribblingsForm: { as: 'liwei', params: { item_detail: { show: '0' } } },
  olvuScribblingsQXReport: { as: 'liwei', params: { item_detail: { id: 'note-0' } } },
  olvuScribblingsYHReport: { as: 'liwei', params: { item_detail: { id: 'note-1' } } },
}
