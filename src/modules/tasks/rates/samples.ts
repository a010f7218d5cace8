/*
 * Sample parameters for the screens of the patrol rates, keyed by the names in the `screens` table
 * of this folder.
 */
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

/**
 * 20 towers open and 66 done make 86, and 66 / 86 gives the 76.74%.
 */
const station = { officeId: 'o-1', officeName: '输电运维一班', zgts: 20, yxsgts: 66, gtddl: '76.74%' }
export const samples: Samples<typeof screens> = {
  deptUserTJMore: { as: 'liwei' },
  xsOfficeStatistics: { params: { item: { ...station, uavddl: '40%', rxddl: '61.5%', zyxsl: '79%', zxxsl: '55%' } } },
  rxJxStatistics: { params: { jrTjtype: '3' } },
  zyZxStatistics: { params: { jrTjtype: '5' } },
  xsTowerDetail: { params: { type: '1', deptId: 'o-1' } },
  xsMajorTowerDetail: { params: { type: '2', lineId: 'l-tq', major: '1' } },
}
