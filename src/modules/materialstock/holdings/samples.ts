import { code } from '../../../../demo/materials/stock'
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'zhaolei'
export const samples: Samples<typeof screens> = {
  qswzlb: { as },
  qslz: { as, params: { item: code(35).id, twoCodeName: code(35).name } },
  signLyList: { as },
  signLyDetail: {
    as,
    params: { item: { id: 'ly-3', materialCode: 'LYCB20260003', rootName: '泰泉I线更换线夹', signStatus: '02' } },
  },
  userRegister: { as },
  holdMaterial: { as },
  subReturn: { as },
}
