import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  yjzDetectRwTj: { params: { yjzRwItem: { deptId: 'o-1', deptName: '输电运维一班' } } },
}
