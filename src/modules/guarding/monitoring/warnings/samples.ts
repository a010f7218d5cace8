import type { Samples } from '../../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  warnPictureDetail: { params: { item: 'warn-1' } },
  warnPictureQrDetail: { params: { item: 'warn-2', messageFlag: '1' } },
  warnDangerDetail: { params: { item: 'warn-3', messageFlag: '1' } },
}
