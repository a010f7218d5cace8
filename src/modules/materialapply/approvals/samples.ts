import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'sunhao'
const paper = (id: string, sstatus: string) => ({ as, params: { item: { id, sstatus, applicantName: '赵磊' } } })
export const samples: Samples<typeof screens> = {
  wxshlb: { as },
  wxsh: paper('wx-33', '03'),
  jcshlb: { as },
  jcsh: paper('jc-28', '01'),
  bfshlb: { as },
  bfsh: paper('bf-25', '03'),
}
