import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  newJstx: { as: 'liwei' },
  msgBox: { as: 'liwei' },
  chatWindow: { as: 'liwei', params: { type: 'friend', id: 'u-wangfang' } },
  chatLog: { as: 'liwei', params: { type: 'friend', id: 'u-wangfang', name: '王芳' } },
}
