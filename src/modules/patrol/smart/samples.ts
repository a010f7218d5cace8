import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  daiBanForXunShiUpgrades: { as: 'liwei' },
  daiBanForXunShiYJ: { as: 'liwei' },
  // these check their user in as they open, and would change the towers that the samples of `liwei` show
  zhinengqiandao: { as: 'zhaolei' },
  zhinengqiandao_fujin: { as: 'zhaolei' },
}
