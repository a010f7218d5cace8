import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const task = (at: number, towerNo: string) => ({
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
const finished = { ...task(0, '001'), status: '1', recordId: 'kr-1', signPic: 'img/photo.jpg' }

export const samples: Samples<typeof screens> = {
  xunjianList: { params: { item: 'JDCW' } },
  xunjianDetail: { params: { item: finished, code: 'JDCW' } },
  thermometry: { as: 'liwei', params: { item: 'JDCW' } },
  myDetection: { as: 'liwei' },
  toFinishMission: { as: 'liwei', params: { item: task(1, '002') } },
  detectionTaskPerform: { as: 'liwei', params: { item: finished } },
}
