import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const card = (id: string, as = 'zhouqiang') => ({ as, params: { item: { id } } })
export const samples: Samples<typeof screens> = {
  trainingList: { as: 'zhouqiang' },
  trainingForm: card('training-1'),
  trainingDetail: card('training-2'),
  workSafetyList: { as: 'zhouqiang' },
  workSafetyForm: card('safety-1'),
  workSafetyMoreForm: card('safety-2'),
  workSafetyDetail: card('safety-3', 'wujun'),
  workSafetyMoreDetail: card('safety-2', 'wujun'),
  jxCardSignUser: { as: 'wujun', params: { title: '负责人签名', whose: 'user' } },
}
