import { form, type, walkForms } from '../../../test/forms'
import { dhysAddCtrl } from './arrivals/dhysAdd'

walkForms([
  [
    'an acceptance of goods',
    form({
      as: 'tianjing',
      state: 'dhysAdd',
      open: () => dhysAddCtrl(),
      fill: ({ fields, form: record }) => type(fields(), record, { leader: '王强', rNum: '12.5' }),
      entered: ({ form: record }) => [record.leader, record.rNum],
    }),
  ],
])
