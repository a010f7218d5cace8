import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  newJstx: { as: 'liwei' },
  msgBox: { as: 'liwei' },
  chatWindow: { as: 'liwei', params: { type: 'group', id: 'g-tq' } },
  chatLog: { as: 'liwei', params: { type: 'group', id: 'g-tq', name: '泰泉线特巡群' } },
}
