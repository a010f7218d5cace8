import { keep, recordOf, statuses } from '../../../../demo/register/store'
import { road } from '../../../../test/roads'
import { reviewCtrl } from './review'
import { screens } from '../screens'

const id = 'defect-l-qd-002'
road('a defect of the register is reviewed', {
  as: 'sunhao',
  state: 'defectSh',
  open: () => reviewCtrl({ ...screens.defectSh.params, item: { id, task: { procInstId: `proc-${id}` } } }),
  async fill({ detail, form }) {
    if (!detail.loading.ready) await detail.loading.again()
    Object.assign(form, { actFlag: '1', reviewComment: '属实' })
  },
  changes: ({ form }) => (form.actFlag = '0'),
  save: ({ tjshSave }) => tjshSave(),
  record: 'POST /bemrDefectRecord/shenheDefect',
  overtakes: world => keep(world, 'defect', { ...recordOf(world, 'defect', id)!, status: statuses.returned }),
})
