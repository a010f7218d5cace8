import { paperRow } from '../../../../demo/materials/applications'
import type { World } from '../../../../demo/world'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const paper = (id: string) => ({ params: (world: World) => ({ item: paperRow(world, id) }) })
export const samples: Samples<typeof screens> = {
  wxgl: { as: 'zhaolei' },
  jcgl: { as: 'zhaolei' },
  bfglIndex: { as: 'zhaolei' },
  wxglDetail: paper('wx-33'),
  jcsqDetail: paper('jc-28'),
  bfglDetail: paper('bf-25'),
  jcsqSign: { params: { title: '检测申请人签名', whose: 'user' } },
  bfglSign: { params: { title: '报废申请签名', whose: 'user' } },
}
