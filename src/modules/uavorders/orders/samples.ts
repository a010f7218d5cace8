import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const dates = { planStartDate: '2026-12-24', planEndDate: '2026-12-28' }
const work = { lineName: '220kV泉东线', workContent: '220kV泉东线001-020号杆塔精细化巡视' }
const item = { id: 'cloud-order-4', status: '04', monthPlanId: 'month-l-qd', workContent: '精细化巡视', ...dates }
export const samples: Samples<typeof screens> = {
  gzrwdlistDangerRecord: { as: 'xuming' },
  gzrwdAdd: { as: 'xuming' },
  gzrwdDetail: { as: 'xuming', params: { id: 'order-5', status: '05' } },
  gzrwdzj: { as: 'xuming', params: { id: 'order-4', status: '04', whose: 'user', ...dates, ...work } },
  provinceGzrwdlistDangerRecord: { as: 'gaolin' },
  provinceGzrwdAdd: { as: 'gaolin' },
  provinceGzrwdDetail: { as: 'gaolin', params: { id: item.id, status: '04' } },
  provinceGzrwdzj: { as: 'gaolin', params: { id: item.id, status: '04', whose: 'user', ...dates, ...work } },
  provinceChangeWorkTask: { as: 'gaolin', params: { item, changeType: 2 } },
}
