import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const defect = (as: string, id: string) => ({ as, params: { item: { id } } })
export const samples: Samples<typeof screens> = {
  lineYsMyDetail: defect('liwei', 'ys-2'),
  lineYsDangerXiugai: defect('liwei', 'ys-2'),
  lineYsDetail: defect('liwei', 'ys-4'),
  lineYsDangerShList: { as: 'sunhao' },
  lineYsShenhe: defect('sunhao', 'ys-2'),
  lineYsFujian: defect('liwei', 'ys-3'),
}
