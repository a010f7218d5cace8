import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'tianjing'
const rksqInfo = {
  rId: 'rk-1',
  mId: 'wz-bolts',
  materialName: '防盗螺栓',
  typeName: '金具',
  materialInfo: { brand: '岱东紧固件', specification: 'M16×45' },
  rNum: 70,
  pNum: 0,
}

export const samples: Samples<typeof screens> = {
  wuziruku: { as, params: { rkType: '05', wzwxrkList: [{ mdName: 'BM2026030100036' }] } },
  chooseHuowei: { as, params: { mIds: ['wz-clamp', 'wz-damper'], rkType: '01' } },
  rkgllb: { as },
  rksqdmx: { as, params: { item: { id: 'rk-1' } } },
  subRk: { as, params: { item: { rksqInfo } } },
  rkSq: { as, params: { item: { id: 'rk-1', remark: '春检备品' } } },
  bfrk: { as },
}
