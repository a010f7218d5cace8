import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  daiBanForXunShiUpgrades: { as: 'liwei' },
  daiBanForXunShiYJ: { as: 'liwei' },
  // these check their user in as they open: not the one whose towers the other samples show
  zhinengqiandao: { as: 'zhaolei' },
  zhinengqiandao_fujin: { as: 'zhaolei' },
}
