import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const as = 'zhouqiang'
const onSheet = { as, params: { item: { rwdId: 'rwd-work' } } }
const stored = (id: string) => ({ as, params: { item: { id } } })
const log = { item: { id: 'log-1' } }

export const samples: Samples<typeof screens> = {
  jxgzrwd: { as: 'wujun' },
  jxgzrwdAdd: { as: 'wujun', params: { item: { id: 'rwd-work' } } },

  jxgkRecords: { as, params: { item: 'rwd-work' } },
  zykzk: { as, params: { item: 'rwd-work' } },
  zykzkEnd: { as, params: { item: 'rwd-ended' } },
  zykzkDetails: { as, params: { item: { id: 'kzk-rwd-work', rwdId: 'rwd-work' } } },
  zykzkCheck: { as, params: { item: { id: 'kzk-rwd-ended', rwdId: 'rwd-ended' } } },
  xlsbkAdd: { as, params: { item: 'rwd-work' } },
  xlsbkDetail: { as, params: { item: { id: 'sbk-rwd-work', rwdId: 'rwd-work' } } },
  aqjdRecordAdd: { as, params: { item: 'rwd-new' } },
  aqjdRecordDetail: stored('aqjd-rwd-work'),
  workJdxList: { as, params: { item: { rwdId: 'rwd-work', gpsType: '3' } } },
  workJdxForm: { as, params: { item: { id: 'wire-1', rwdId: 'rwd-work', gpsType: '3', isReadOnly: '0' } } },
  workLightningList: onSheet,
  workLightningDetail: onSheet,
  selectworkLightningDetail: stored('lightning-1'),
  workDeviceDemolitionAdd: onSheet,
  workDeviceDemolitionOneXiangqing: stored('removal-1'),
  workDeviceInstallAdd: onSheet,
  workDeviceInstallOneXiangqing: stored('installation-1'),
  lineXRayScanningAdd: onSheet,
  lineXRayScanningOneXiangqing: stored('xRay-1'),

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
  workSign: { as, params: { item: 'lightning-1', messageId: 'm-1' } },

  jjbPlanLogSearchList: { as: 'sunhao' },
  jjbPlanLogAdd: { as: 'sunhao', params: log },
  jjbPlanLogSignature: { as: 'hejing', params: log },
  jjbPlanLogIpdSignature: { as: 'hejing', params: log },
}
