import { context } from '@/core/context'
import { goto } from '@/core/screens'
import { type ReviewEdition, type ReviewList, reviewListCtrl } from './reviewList'

const first: ReviewEdition = {
  rows: '/user/todoList',
  tabs: ['7', '6', '4'],
  tab: 'doListType',
  fixed: () => ({ onFinish: '1', yjshType: '2', firstNode: context.firstNode ?? '' }),
  states: () => ['/danger/findDangerStatue', {}],
  state: 'reportStatue',
  count: '/user/getListCount',
  batch: 'batchShenhe',
  open: (item, type) => goto('defectsShenHeDetail', { item, type }),
}
const upgraded: ReviewEdition = {
  rows: '/dangerUpgrades/defectsTodoList',
  tabs: ['0', '1', '2'],
  tab: 'type',
  states: dangerRecordType => ['/dangerUpgrades/findDangerStatue', { dangerRecordType }],
  state: 'taskDefinitionKey',
  conditions: [
    {
      key: 'onFinish',
      label: '闭环情况',
      items: [
        { value: '', label: '全部' },
        { value: '1', label: '未闭环' },
        { value: '2', label: '已闭环' },
      ],
    },
  ],
  searched: { timeType: '0' },
  // records can be marked for a batch without a search for their step
  marksFreely: true,
  batch: 'batchShenheUpgrades',
  open: ({ id }, type) => goto('defectsUpgradesShenHeDetail', { item: id, type }),
}

export const reviewLists = {
  defectsShenHe: { edition: first, type: 1 },
  recordShenHe: { edition: first, type: 2 },
  defectsUpgradesShenHe: { edition: upgraded, type: 1 },
  recordUpgradesShenHe: { edition: upgraded, type: 2 },
} satisfies Record<string, ReviewList>
export type ReviewListName = keyof typeof reviewLists
export const reviewListsCtrl = ({ list }: { list: ReviewListName }) => reviewListCtrl(reviewLists[list], list)
