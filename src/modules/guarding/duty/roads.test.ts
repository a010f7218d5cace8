import { road } from '../../../../test/roads'
import { getNowDate } from '@/core/dates'
import { dunShouQianDaoCtrl } from './dunShouQianDao'

/** The guard's task of today, whichever day the road has reached: for that of another day nobody can sign in. */
const duty = () => ({
  dayTaskItem: {
    id: 'gp-1@2026-12-24',
    locationDate: getNowDate(),
    locationStatus: 2,
    odl: { id: 'gp-1', locationName: '220kV泉东线001号杆塔' },
    olvuDundianTask: { id: 'gt-1' },
  },
  guiZeItem: { id: 'gr-1', startTime: '00:00:00', endTime: '23:59:59', shootNum: 1 },
})
road('a guard signs in and takes his photo', {
  as: 'zhaolei',
  open: () => dunShouQianDaoCtrl(duty()),
  fill({ draft, visit }) {
    if (!visit.recordId) draft.entered.remarks ||= '吊车作业'
  },
  async save({ state, visit, qianDao, takePhoto }) {
    if (state.failed) await state.again()
    if (!visit.recordId) await qianDao(visit.places[0])
    if (visit.recordId) await takePhoto()
  },
  changes: ({ draft, visit }) => !visit.recordId && (draft.entered.remarks = '塔吊作业'),
  goesOn: true,
  isDone: ({ photos }) => photos.photos.length > 0,
  record: 'POST /dunshou/createDunDianRecord',
  onSite: true,
})
