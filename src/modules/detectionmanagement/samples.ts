import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const inspection = (at: number, towerNo: string) => ({
  id: `kt-1-${at}`,
  taskId: 'kt-1',
  taskName: '迎峰度冬接点测温',
  kpiId: 'k-cw',
  kpiCode: 'JDCW',
  towerId: `l-qd-${towerNo}`,
  towerNo,
  towerName: `220kV泉东线${towerNo}号杆塔`,
  lineId: 'l-qd',
  voltageGrade: '220',
})
const finished = { ...inspection(0, '001'), status: '1', recordId: 'kr-1', signPic: 'img/photo.jpg' }
const plan = {
  id: 'jd-1',
  name: '220kV泉东线接地电阻检测',
  projectName: '接地电阻检测',
  planType: '1',
  towerNumbers: 5,
}
const tower = { id: 'l-qd-001', towerId: 'l-qd-001', towerName: '220kV泉东线001号杆塔', lineId: 'l-qd', planType: '1' }

export const samples: Samples<typeof screens> = {
  detectionTask: { as: 'liwei' },
  olvuDetectionRroblemList: { as: 'sunhao' },

  xdDetectionTask: {
    params: { jcTaskItme: { kpiId: 'LZJC,ZXJC', deptId: 'o-1', lineId: 'l-qd', towerIds: 'l-qd-004,l-qd-007' } },
  },
  xunjianList: { params: { item: 'JDCW' } },
  xunjianDetail: { params: { item: finished, code: 'JDCW' } },
  thermometry: { as: 'liwei', params: { item: 'JDCW' } },
  myDetection: { as: 'liwei' },
  toFinishMission: { as: 'liwei', params: { item: inspection(1, '002') } },
  detectionTaskPerform: { as: 'liwei', params: { item: finished } },

  addAcrossCheck: { params: { item: 'l-qd' } },
  acrossCheckReport: { as: 'liwei', params: { item: 'ap-1' } },
  acrossRecordDetails: { params: { item: 'ac-1' } },

  jsjdDayPlanList: { as: 'liwei' },
  jsjdDayPlanListOffline: { as: 'liwei', downloaded: true },
  jsjdDayTowerPatrol: { as: 'liwei', params: { item: plan } },
  jsjdDayPatrolJianCe: {
    as: 'liwei',
    params: { item: { ...tower, planDayId: 'jd-1', projectName: plan.projectName } },
  },
  jsjdDayPatrolDetails: {
    as: 'liwei',
    params: { item: { ...tower, planDayId: 'jd-0', patrolRecordId: 'jr-l-qd-005' } },
  },

  yjzDetectRwTj: { params: { yjzRwItem: { deptId: 'o-1', deptName: '输电运维一班' } } },

  jcWarningDetail: { params: { yjLineId: 'l-qd', jc_month: '' } },
}
