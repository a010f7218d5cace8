import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'tianjing'
const clamp = { id: 'wz-clamp', materialName: '悬垂线夹', mcrId: 'mcr-1', mcrDFlag: 1, mcrMFlag: '010' }

export const samples: Samples<typeof screens> = {
  scanBind: { as, params: { qrCode: 'free', qrCodeName: 'BM2026030100041', materialId: null } },
  materialInfo: { as, params: { item: { ...clamp, qrCodeName: 'BM2026030100011' } } },
  cargoInfo: { as, params: { item: { id: 'cs-2', csName: 'A-1-2' } } },
}
