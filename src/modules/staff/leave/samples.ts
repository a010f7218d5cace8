import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  rsApplyForm: { params: { item: { id: 'leave-1', taskId: 'task-leave-1', isReadOnly: '1' } } },
}
