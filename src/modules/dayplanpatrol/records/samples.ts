/*
 * Gives sample rows and parameters for showing the offline record screens as the user `liwei`. The
 * rows hang together by their ids: the patrol names its register entry by `fault_id`, and the
 * towers name the patrol by `patrol_id`.
 */
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const visit = (no: string, hour: string) => ({
  opid: `waiting-${no}`,
  opuserid: 'u-liwei',
  opobjid: `l-qd-${no}`,
  opobjname: `220kV泉东线${no}`,
  opstatus: '2',
  intime: `2026-12-24 ${hour}:05:00`,
  outtime: `2026-12-24 ${hour}:32:00`,
})
const order = { id: 'fp-9', fault_id: 'f-9', patrol_no: 'GZXS-0109', status: '3', start_time: '2026-12-24 09:10' }
const fault = { id: 'f-9', user_id: 'u-liwei', line_name: '220kV泉东线', tower_no_st: '003', tower_no_ed: '011' }
const tower = (no: string) => ({ id: no, patrol_id: order.id, tower_id: `l-qd-${no}`, tower_no: no, section: 1 })
/**
 * These findings reach the detail screen as parameters, in camel case, and not as table columns
 * like the rows above.
 */
const found = { faultFound: '1', spotWeather: '阴', profile: '007号塔B相绝缘子有闪络痕迹。' }

export const samples: Samples<typeof screens> = {
  rgMyXunshiRecord_offline: { as: 'liwei', rows: { olvu_job_op: [visit('061', '09'), visit('062', '10')] } },
  faultPatrolRecord_offline: { as: 'liwei', rows: { olvu_fault_patrol: [order], olvu_fault_register: [fault] } },
  faultPatrolDetail_offline: {
    as: 'liwei',
    params: { item: { id: order.id, patrolNo: order.patrol_no, ...found } },
    rows: { olvu_patrol_towers: [tower('006'), tower('007')] },
  },
}
