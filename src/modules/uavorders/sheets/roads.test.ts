import { recordSheets } from '../../../../demo/uavorders/sheets'
import { client } from '../../../../test/client'
import { type Road, shot, walkRoads } from '../../../../test/roads'
import { recordSheetFormCtrl } from './recordSheetForm'

const roads: Road<ReturnType<typeof recordSheetFormCtrl>>[] = [
  {
    name: 'the record sheet of a flight job is written',
    // its number: where none can be drawn, the sheet goes out without one
    mayLack: ['recordCode'],
    as: 'chenfei',
    from: 'recordSheetList',
    open: () => recordSheetFormCtrl({}),
    async fill({ draft }) {
      await draft.ready()
      draft.entered.flights ||= '3'
      if (!draft.photos.photos.length) await draft.photos.put(shot())
    },
    async next({ draft }) {
      draft.entered.flights = '4'
      await draft.photos.put(shot())
    },
    async changes({ draft }) {
      draft.entered.flights = '4'
      while (draft.photos.photos.length < 2) await draft.photos.put(shot())
    },
    save: ({ sumbit }) => sumbit(),
    record: 'POST /uav/saveRecordSheet',
  },
  {
    name: 'a record sheet is corrected',
    as: 'chenfei',
    from: 'recordSheetList',
    open: () => recordSheetFormCtrl({ item: { ...recordSheets(client.world)[0] } }),
    async fill({ draft }) {
      await draft.ready()
      draft.entered.flights = '5'
    },
    async changes({ draft }) {
      draft.entered.flights = '6'
      if (!draft.photos.photos.length) await draft.photos.put(shot())
    },
    save: ({ sumbit }) => sumbit(),
    record: 'POST /uav/saveRecordSheet',
    meanwhile: world => Object.assign(recordSheets(world)[0], { otherInformation: '备用电池两块' }),
  },
]

walkRoads(roads)
