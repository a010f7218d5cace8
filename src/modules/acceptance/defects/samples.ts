import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const defect = (as: string, id: string) => ({ as, params: { item: { id } } })
export const samples: Samples<typeof screens> = {
  lineYsMyDetail: defect('yangfan', 'ys-2'),
  lineYsDangerXiugai: defect('yangfan', 'ys-2'),
  lineYsDetail: defect('yangfan', 'ys-4'),
  lineYsDangerShList: { as: 'sunhao' },
  lineYsShenhe: defect('sunhao', 'ys-2'),
  lineYsFujian: defect('yangfan', 'ys-3'),
}
