import { decide } from '../../../../demo/materials/flow'
import { flowApplications } from '../../../../demo/materials/workflow'
import type { World } from '../../../../demo/world'
import { client } from '../../../../test/client'
import { road } from '../../../../test/roads'
import { twoReviewCtrl } from '../requisitions/twoReview'
import { flowFormCtrl } from './flowForm'

const scrap = (world: World) => flowApplications(world).bf[0]
const begun = new WeakSet<object>()
/** The application has come back to its writer. */
function openReturned() {
  if (!begun.has(client.world)) {
    scrap(client.world).flow.currentStatus = '03'
    scrap(client.world).remark = '请补充说明'
  }
  begun.add(client.world)
  return flowFormCtrl({ kind: 'bf', item: 'bf2-1', ddType: '0', signature: { path: '/s.png' } })
}

road('a repair passes its step', {
  as: 'sunhao',
  open: () => flowFormCtrl({ kind: 'wx', item: 'wx2-1', ddType: '2', signature: { path: '/s.png' } }),
  fill: ({ application }) => void (application.infoFlowRemark = '同意'),
  save: ({ applySave }) => applySave('0'),
  changes: ({ application }) => (application.infoFlowRemark = '同意，请尽快'),
  record: 'POST /Material/serviceListformSaveTwoApp',
  overtakes(world) {
    const [paper] = flowApplications(world).wx
    decide(world, paper, 'u-sunhao', '驳回', '', '/2.png')
    paper.flow.history.at(-1)!.assigneeName = '王芳'
  },
})
road('scrap is submitted again', {
  as: 'zhouqiang',
  open: openReturned,
  save: ({ applySave }) => applySave('2'),
  record: 'POST /Material/serviceBfListformSaveTwoApp',
  single: true,
})
road('scrap that has come back is changed', {
  as: 'zhouqiang',
  open: openReturned,
  fill: ({ application }) => void (application.remark = '已无法修复'),
  record: 'POST /Material/saveBfTwoApp',
})
road('a requisition passes its step', {
  as: 'sunhao',
  open: () => twoReviewCtrl('lyt-1', true),
  fill: ({ shown }) => void (shown.materialLyRequisition.infoFlowImagePath = '/s.png'),
  save: ({ applySave }) => applySave('0'),
  changes: ({ shown }) => (shown.materialLyRequisition.infoFlowImagePath = '/2.png'),
  record: 'POST /MaterialTwo/saveTwoApp',
  single: true,
})
