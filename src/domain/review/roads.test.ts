import { road } from '../../../test/roads'
import { trackingRecords } from './tracking'

const record = { id: 'danger-l-qd-002', towerName: '220kV泉东线002号杆塔' }
road('a tracking record joins a danger record', {
  open() {
    const tracking = trackingRecords()
    void tracking.tailRecordData(record)
    return tracking
  },
  fill: ({ draft }) => (draft.entered.remark ||= '已加固'),
  photos: 2,
  next: ({ draft }) => (draft.entered.remark = '已砍伐'),
  changes: ({ draft }) => (draft.entered.remark = '已更换'),
  save: ({ tailDanger }) => tailDanger(),
  isDone: ({ draft }) => !draft.form.remark,
  record: 'POST /danger/tailDangerous',
})
