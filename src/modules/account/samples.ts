import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  update: { params: { type: 'mobileNumber' } },
  wpaint: { params: { item: 'img/photo.jpg' } },
  faceGroup: { params: { item: 'QAV_wangfang' } },
}
