/*
 * Holds the params and users with which these screens are opened as samples.
 */
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  monthReport: { params: { item: 'zhouqi' } },
  monthReport_jiancha: { params: { item: 'task' } },
  towerAnaylze: { as: 'liuyang' },
  towerDetail: {
    // Worked out at the call; the 'sv' locale writes dates as 2024-05-15.
    params: () => {
      const today = new Date().toLocaleDateString('sv')
      return { type: '2', startDateStr: `${today.slice(0, 8)}01`, endDateStr: today, deptId: 'o-1', dragFlag: '0' }
    },
  },
  diShiXSTongji: { as: 'gaolin' },
  diShiRYTongji: { as: 'gaolin' },
}
