import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'chenfei'
export const samples: Samples<typeof screens> = {
  bfApply: { as },
  dsApply: { as },
  bfNewPage: { as },
  dsNewPage: { as },
  bfAddApply: { as, params: { scarpType: '2' } },
  bfOrderCommit: { as, params: { item: '1', scrapId: 'ez-5' } },
  bfComit: { as, params: { item: '1', scrapId: 'ez-5' } },
}
