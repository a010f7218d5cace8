import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const skyAndField =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAUAAAADwAQMAAABL4y8oAAAABlBMVEWqzetullrj9xJIAAAAKklEQVR42u3KMQEAAAgDoPUvrYvgL9wkAAAAAAAAQM2RKIqiKIqiKL6NC7tb5aeLaVapAAAAAElFTkSuQmCC'

export const samples: Samples<typeof screens> = {
  update: { params: { type: 'mobileNumber' } },
  wpaint: { params: { item: skyAndField } },
  faceGroup: { params: { item: 'QAV_wangfang' } },
}
