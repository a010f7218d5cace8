import { keptForm, type } from '../../../test/forms'
import { reviewCtrl } from './records/review'
import { screens } from './screens'

const item = { id: 'defect-l-qd-002' }

keptForm('the verdict on a defect', {
  as: 'sunhao',
  state: 'defectSh',
  params: { item },
  open: () => reviewCtrl({ ...screens.defectSh.params, item }),
  fill({ form, fields }) {
    form.actFlag = '0'
    type(fields, form, { reviewComment: '请补拍' })
  },
  entered: ({ form }) => ({ ...form }),
})
