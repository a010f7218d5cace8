import { type Road, shot, walkRoads } from '../../../test/roads'
import { type Tracking, trackingRecords } from './tracking'

const record = { id: 'danger-l-qd-002', towerName: '220kV泉东线002号杆塔' }
const tracking: Road<Tracking> = {
  name: 'a tracking record joins a danger record',
  open() {
    const tracking = trackingRecords()
    void tracking.tailRecordData(record)
    return tracking
  },
  async fill({ draft }) {
    await draft.ready()
    draft.entered.remark ||= '已加固'
    while (draft.photos.photos.length < 2) await draft.photos.put(shot())
  },
  async next({ draft }) {
    await draft.ready()
    draft.entered.remark = '已砍伐'
    await draft.photos.put(shot())
  },
  async changes({ draft }) {
    draft.entered.remark = '已更换'
    while (draft.photos.photos.length < 3) await draft.photos.put(shot())
  },
  save: ({ tailDanger }) => tailDanger(),
  isDone: ({ draft }) => !draft.form.remark,
  record: 'POST /danger/tailDangerous',
}

walkRoads([tracking])
