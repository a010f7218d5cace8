/*
 * Sample openings of two message screens, each with its user and parameters.
 */
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  messageInform: { as: 'liwei' },
  myNews: { as: 'liwei', params: { item: { id: 'm-sign', name: '签名与审批' } } },
}
