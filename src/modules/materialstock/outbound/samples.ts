import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const as = 'tianjing'
const entry = { id: 'ly-5', materialCode: 'LYCB20260005', provideStatus: '01' }
const line = (no: number, materialId: string, pNum: number) => ({
  as,
  params: {
    item: {
      requisitionid: entry.id,
      requisitionInfoId: `ly-5-${no}`,
      maaId: `maa-ly-5-${no}`,
      wId: 'area-1',
      materialId,
      pNum,
      ckswdParams: entry,
    },
  },
})

export const samples: Samples<typeof screens> = {
  ckgllb: { as },
  cksqdmx: { as, params: { item: { item: entry } } },
  materialCk: line(1, 'wz-clamp', 1),
  cargoCk: line(2, 'wz-damper', 2),
  subCk: line(3, 'wz-bolts', 12),
  quickCk: { params: { item: { type: 1 } } },
}
