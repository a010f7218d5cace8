import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const item = { id: 'gt-1', taskName: '泉东线外破蹲守' }

export const samples: Samples<typeof screens> = {
  dunShouDianList: { params: { item } },
  renwupaifa: { params: { item } },
}
