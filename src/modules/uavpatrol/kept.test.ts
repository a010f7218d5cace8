import { form, type, walkForms } from '../../../test/forms'
import { uavReportCtrl } from './photos/uavReport'

const photos = { towerId: 't-1', towerName: '#001', item: 'a-1,a-2', flightType: '1' }

walkForms([
  [
    'a defect that flight photos show',
    form({
      as: 'chenfei',
      state: 'uavReport',
      params: photos,
      open: () => uavReportCtrl(photos),
      fill: ({ form: defect, fields }) => type(fields, defect, { recordRemarks: '绝缘子破损' }),
      entered: ({ form: defect }) => defect.recordRemarks,
    }),
  ],
])
