import { recordSheets } from '../../../../demo/uavorders/sheets'
import { client } from '../../../../test/client'
import { road, shot } from '../../../../test/roads'
import { recordSheetFormCtrl } from './recordSheetForm'

road('the record sheet of a flight job is written', {
  // its number: where none can be drawn, the sheet goes out without one
  mayLack: ['recordCode'],
  as: 'chenfei',
  open: () => recordSheetFormCtrl({}),
  fill: ({ draft }) => (draft.entered.flights ||= '3'),
  photos: 1,
  next: ({ draft }) => (draft.entered.flights = '4'),
  changes: ({ draft }) => (draft.entered.flights = '4'),
  save: ({ sumbit }) => sumbit(),
  record: 'POST /uav/saveRecordSheet',
})
road('a record sheet is corrected', {
  as: 'chenfei',
  open: () => recordSheetFormCtrl({ item: { ...recordSheets(client.world)[0] } }),
  fill: ({ draft }) => (draft.entered.flights = '5'),
  async changes({ draft }) {
    draft.entered.flights = '6'
    if (!draft.photos.photos.length) await draft.photos.put(shot())
  },
  save: ({ sumbit }) => sumbit(),
  record: 'POST /uav/saveRecordSheet',
  meanwhile: world => Object.assign(recordSheets(world)[0], { otherInformation: '备用电池两块' }),
})
