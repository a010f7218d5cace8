import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const waiting = { as: 'hejing', params: { item: { id: 'log-1' } } }
export const samples: Samples<typeof screens> = {
  jjbPlanLogSearchList: { as: 'sunhao' },
  jjbPlanLogAdd: { as: 'sunhao', params: waiting.params },
  jjbPlanLogSignature: waiting,
  jjbPlanLogIpdSignature: waiting,
}
