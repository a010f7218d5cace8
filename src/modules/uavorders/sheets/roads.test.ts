import { localFile } from '../../../../test/client'
import { type Road, walkRoads } from '../../../../test/roads'
import { recordSheetFormCtrl } from './recordSheetForm'

const roads: Road<ReturnType<typeof recordSheetFormCtrl>>[] = [
  {
    name: 'the record sheet of a flight job is written',
    as: 'chenfei',
    from: 'recordSheetList',
    open: () => recordSheetFormCtrl({}),
    async fill({ draft }) {
      await draft.ready()
      draft.form.flights = '3'
      if (!draft.photos.photos.length) await draft.photos.put(localFile('sheet.jpg'))
    },
    save: ({ sumbit }) => sumbit(),
    record: 'POST /uav/saveRecordSheet',
  },
]

walkRoads(roads)
