/*
 * Gives the two editing states of the plan form something to open with. Both get the same crew and
 * stretch as sunhao; the plan's id and the type differ.
 */
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

const crew = { teamLeader: 'u-wangfang', teamLeaderName: '王芳', teamMembers: 'u-yangfan', teamMemberNames: '杨帆' }
const stretch = { lineIds: 'l-ds', startTowers: 'l-ds-001', endTowers: 'l-ds-012' }
const item = { id: 'plan-1', panelType: '1', panelName: '1', acceptanceDate: '2026-12-26', ...crew, ...stretch }
export const samples: Samples<typeof screens> = {
  editAcceptancePlan: { as: 'sunhao', params: { item, type: '2' } },
  editAcceptancePlanRe: { as: 'sunhao', params: { item: { ...item, id: 'plan-3' }, type: '1' } },
}
