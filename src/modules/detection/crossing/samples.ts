import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const entry = { params: { item: 'jk-l-tq-020' } }
export const samples: Samples<typeof screens> = {
  modifyJckyTaiZhang: entry,
  jckyTaiZhangDetail: entry,
  jcgljiaokuataizhangRecode: entry,
  addJckyTaiZhangRecodeNew: entry,
  modifyJckyTaiZhangRecode: { params: { item: 'jk-l-tq-020-1' } },
  jckyrecordList: { params: { jk_item_detail: { towerId: 'l-tq-020' } } },
}
