import { paperRow } from '../../../demo/materials/applications'
import type { World } from '../../../demo/world'
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const user = 'zhaolei'
const approver = 'sunhao'
const paper = (id: string, as?: string) => ({ as, params: (world: World) => ({ item: paperRow(world, id) }) })
const detector = { id: 'mcr-1', materialName: '验电器', mdName: 'BM2026030100033' }

export const samples: Samples<typeof screens> = {
  lyglTwoList: { as: user },
  lysqTwoForm: { as: approver, params: { item: 'lyt-1', type: '2' } },
  lysqTwoDelayForm: { as: user, params: { item: { id: 'lyt-2' } } },
  wxshlb2: { as: 'zhouqiang' },
  wxsh2: { as: approver, params: { item: 'wx2-1', ddType: '2' } },
  bfshlb2: { as: 'zhouqiang' },
  bfsh2: { as: approver, params: { item: 'bf2-1', ddType: '2' } },

  lygl: { as: user },
  lyWorkGl: { as: user },
  lyUrgentGl: { as: user },
  lysq: { as: user },
  lyWorkSq: { as: user },
  lyUrgentSq: { as: user },
  lyDetail: {
    as: approver,
    params: { item: { id: 'lyo-1', materialCode: 'LYLS20260201', applicantName: '赵磊' }, type: '1' },
  },
  LyshSign: { params: { title: '领用审核人签名', whose: 'user' } },
  lyCkDetail: { as: user, params: { item: 'ly-1' } },

  wxgl: { as: user },
  wxglDetail: paper('wx-33'),
  wxjlDetail: { params: { item: { ...detector, muserName: '周强', mcontent: '更换伸缩杆' } } },
  wxjltj: { params: { item: detector } },
  wxrk: { as: 'tianjing' },
  jcgl: { as: user },
  jcsqDetail: paper('jc-28'),
  jcsqSign: { params: { title: '检测申请人签名', whose: 'user' } },
  jcck: { as: 'tianjing' },
  bfglIndex: { as: user },
  bfglDetail: paper('bf-25'),
  bfglSign: { params: { title: '报废申请签名', whose: 'user' } },
  wxshlb: { as: approver },
  wxsh: paper('wx-33', approver),
  jcshlb: { as: approver },
  jcsh: paper('jc-28', approver),
  bfshlb: { as: approver },
  bfsh: paper('bf-25', approver),
}
