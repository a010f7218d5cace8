/*
 * Holds the params, users and local rows with which the acceptance screens can be opened as
 * samples. The constants on top are shared, so that the plan, its task and its tower agree on ids:
 * plan-1 covers towers 001 to 012 of l-ds, and the tower of the samples is 003.
 */
import type { Samples } from '../../../test/samples'
import type { screens } from './screens'

const crew = { teamLeader: 'u-wangfang', teamLeaderName: '王芳', teamMembers: 'u-yangfan', teamMemberNames: '杨帆' }
const stretch = { lineIds: 'l-ds', startTowers: 'l-ds-001', endTowers: 'l-ds-012' }
const plan = { id: 'plan-1', panelType: '1', panelName: '1', acceptanceDate: '2026-12-26', ...crew, ...stretch }
const task = { id: 'plan-1', planType: '1', panelType: '1', lName: '验收一组', ysStage: '2' }
const tower = { towerId: 'l-ds-003', lineId: 'l-ds', lineName: '110kV东山线', towerNo: '003' }
/**
 * Passes on nothing but the defect's id, so a screen opened with it has to get all other fields by
 * itself.
 */
const defect = (as: string, id: string) => ({ as, params: { item: { id } } })
/**
 * The codes go down level by level, pt1, pt1k1, pt1k1l1, each with its text in the field ending in
 * STR. The remarks repeat the other fields: line, tower number 003, 塔身, 塔材, and the danger_area
 * 312 in brackets. Change them together.
 */
const kept = {
  id: 'kept-ys-1',
  danger_sources: '1',
  dangerRange: '2',
  startTimeStr: '2026-12-26 09:30:00',
  recordTower: 'l-ds-003',
  recordLineName: '110kV东山线',
  towerNo: '003',
  SBBJ: 'pt1',
  SBBJSTR: '杆塔',
  SDSB: 'pt1k1',
  SDSBSTR: '塔身',
  FXBX: 'pt1k1l1',
  FXBXSTR: '塔材',
  danger_area: '312',
  recordFinishRemarks: '110kV东山线003塔身塔材[312]',
}

export const samples: Samples<typeof screens> = {
  editAcceptancePlan: { as: 'sunhao', params: { item: plan, type: '2' } },
  editAcceptancePlanRe: { as: 'sunhao', params: { item: { ...plan, id: 'plan-3' }, type: '1' } },
  woderenwuForTower: { params: { item: task } },
  woderenwuxqForLine: { params: { item: tower, group: { majorType: '1' } } },

  lineYsMyDetail: defect('yangfan', 'ys-2'),
  lineYsDangerXiugai: defect('yangfan', 'ys-2'),
  lineYsDetail: defect('yangfan', 'ys-4'),
  lineYsDangerShList: { as: 'sunhao' },
  lineYsShenhe: defect('sunhao', 'ys-2'),
  lineYsFujian: defect('yangfan', 'ys-3'),

  tzgtlb: { params: { lineId: 'l-ds' } },
  ytyz: { params: { lineId: 'l-ds', towerId: 'l-ds-003', name: '110kV东山线 003' } },

  myDangerRecord_offline: { rows: { OLVU_DANGER_RECORD: [kept, { ...kept, id: 'kept-ys-2', dangerRange: '1' }] } },
  myDangerDetail_offline: { params: { item: kept } },
  myDangerUpdate_offline: { params: { item: kept } },
}
