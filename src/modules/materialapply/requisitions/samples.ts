import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'zhaolei'
export const samples: Samples<typeof screens> = {
  lysqTwoForm: { as: 'sunhao', params: { item: 'lyt-1', type: '2' } },
  lysqTwoDelayForm: { as, params: { item: { id: 'lyt-2' } } },
  lygl: { as },
  lyWorkGl: { as },
  lyUrgentGl: { as },
  lysq: { as },
  lyWorkSq: { as },
  lyUrgentSq: { as },
  lyDetail: {
    as: 'sunhao',
    params: { item: { id: 'lyo-1', materialCode: 'LYLS20260201', applicantName: '赵磊' }, type: '1' },
  },
  LyshSign: { params: { title: '领用审核人签名', whose: 'user' } },
  lyCkDetail: { as, params: { item: 'ly-1' } },
}
