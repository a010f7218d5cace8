import { road, shot } from '../../../../test/roads'
import { enterInto } from '@/kit/form/entries'
import { defectsChannelReportCtrl } from './defectsChannelReport'
import { defectsReportCtrl } from './defectsReport'
import { defectsUpgradesReportCtrl } from './defectsUpgradesReport'

const tower = { id: 'l-qd-003', towerName: '220kV泉东线003号杆塔', basCSection: { basCLine: { xlid: 'l-qd' } } }
interface Form {
  draft: {
    form: { recordRemarks: string }
    photos: { photos: unknown[]; put(file: string): Promise<unknown> }
    ready(): Promise<unknown>
  }
}
const filled = (entries: object) =>
  async function fill({ draft }: Form) {
    await draft.ready()
    if (!draft.form.recordRemarks) enterInto(draft.form, entries)
    while (draft.photos.photos.length < 2) await draft.photos.put(shot())
  }
const next = (entries: object) =>
  async function write({ draft }: Form) {
    await draft.ready()
    enterInto(draft.form, { ...entries, recordRemarks: '吊车施工' })
    await draft.photos.put(shot())
  }
async function changes({ draft }: Form) {
  enterInto(draft.form, { recordRemarks: '绝缘子自爆' })
  while (draft.photos.photos.length < 3) await draft.photos.put(shot())
}
const entries = { dangerScale: '2', recordRemarks: '绝缘子破损', defectType: 'c1' }
const between = { towerId: 'l-qd-003', towerName: '003', towerNo: '003' }
const inChannel = { ...entries, startTower: between, endTower: between, tower: between, distance: '20' }

/** Without signal the phone knows where it is, and not what that place is called. */
const mayLack = ['province', 'city', 'district', 'recordPosition', 'record[JW]d(Baidu|Gb)']

road('a risk is reported at a tower, its photos last', {
  mayLack,
  open: () => defectsUpgradesReportCtrl({ item: tower }),
  fill: filled(entries),
  next: next(entries),
  changes,
  save: ctrl => (ctrl.draft.isSaved ? ctrl.uploadImage() : ctrl.next()),
  record: 'POST /dangerUpgrades/insertDangerous',
})
road('a risk is reported at a tower, its photos first', {
  mayLack,
  open: () => defectsReportCtrl({ item: tower }),
  fill: filled(entries),
  next: next(entries),
  changes,
  save: ctrl => ctrl.next(),
  record: 'POST /user/addDangerous',
})
road('a hazard is reported in a channel', {
  mayLack,
  open: () => defectsChannelReportCtrl({ item: { id: 'channel-1', lineId: 'l-qd', lineName: '220kV泉东线' } }),
  fill: filled(inChannel),
  next: next(inChannel),
  changes,
  save: ctrl => ctrl.next(),
  record: 'POST /user/addDangerous',
})
