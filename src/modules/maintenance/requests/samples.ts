import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  message: { as: 'wujun' },
  jxTicketdb: { as: 'wujun' },
  jxgl: {
    as: 'wujun',
    params: {
      item: { id: 'rwd-new', pushType: 'workSign', workStatus: '010', content: '工作任务单签发人签名' },
      signType: '2',
      whose: 'user',
    },
  },
  updateSign: {
    as: 'wujun',
    params: {
      item: {
        businessTable: 'work_task_sign',
        businessId: 'rwd-work-0',
        businessField: 'signPath',
        businessContent: '/upload/sign/first.svg',
      },
      whose: 'user',
    },
  },
}
