import { addRow } from '@/kit/form/repeated'
import { feedback } from '@/core/feedback'
import { sheetOf } from '../../../demo/maintenance/sheets'
import { client, settled } from '../../../test/client'
import { keptForm, type } from '../../../test/forms'
import { drawing } from '../../../test/signature'
import { zykzkDetailsCtrl } from './cards/zykzkDetails'
import { jjbPlanLogSignatureCtrl } from './handover/jjbPlanLogSignature'
import { entryFields } from './sheets/completion'
import { correctable, GzrwdAddCtrl } from './sheets/jxgzrwdAdd'

const log = { item: { id: 'log-1' }, tablet: false }
const card = { id: 'kzk-rwd-work', rwdId: 'rwd-work' }
keptForm('the signature under a hand-over log', {
  as: 'hejing',
  state: 'jjbPlanLogSignature',
  params: log,
  open: () => jjbPlanLogSignatureCtrl(log),
  fill: ({ image }) => void (image.value = drawing),
  entered: ({ image }) => image.value,
})
keptForm('ticked danger points, a key step and an opinion on a control card', {
  as: 'zhouqiang',
  state: 'zykzkDetails',
  params: { item: card },
  open: () => zykzkDetailsCtrl({ item: card }),
  fill(ctrl) {
    ctrl.dangers.changeCheckbox(ctrl.dangers.points[0], true)
    addRow(ctrl.operations(), ctrl.form)
    ctrl.form.operations.at(-1)!.jobContent = '紧固螺栓'
    ctrl.opinion.remarks = '措施不全'
  },
  entered: ({ dangers, form, opinion }) => [dangers.ids(), form.operations, opinion.remarks],
})
keptForm('a remark of a sheet that is put right', {
  as: 'malin',
  state: 'jxgzrwdAdd',
  params: { item: { id: 'rwd-work' } },
  open() {
    sheetOf(client.world, 'rwd-work')!.wRemarks = '带电'
    return GzrwdAddCtrl({ item: { id: 'rwd-work' } })
  },
  async fill({ correct }) {
    await settled(correct(correctable[1]))
    feedback.popups.at(-1)!.props.onTyped('停电')
  },
  entered: ({ corrections }) => ({ ...corrections }),
})
keptForm('the end of the work on a sheet', {
  as: 'wujun',
  state: 'jxgzrwdAdd',
  params: { item: { id: 'rwd-work' } },
  open() {
    sheetOf(client.world, 'rwd-work')!.wRemarks = '带电'
    return GzrwdAddCtrl({ item: { id: 'rwd-work' } })
  },
  fill: ({ ending }) => type(entryFields, ending.entry, { wRemarks: '无遗留' }),
  entered: ({ ending }) => [ending.isEntryOpen, { ...ending.entry }],
})
