import { type Road, walkRoads } from '../../../../test/roads'
import { localFile } from '../../../../test/client'
import { wuzirukuCtrl } from './wuziruku'

const roads: Road<ReturnType<typeof wuzirukuCtrl>>[] = [
  {
    name: 'dampers are put into store',
    as: 'tianjing',
    open: () => wuzirukuCtrl({}),
    async fill({ draft, chosen, addWzNum }) {
      await draft.ready()
      draft.form.way = 'plain'
      chosen.id = 'wz-damper'
      while (draft.form.rows.length < 2) await addWzNum()
      for (const row of draft.form.rows) Object.assign(row, { huoweiId: 'cs-2', huoweiName: 'A-1-2' })
      draft.form.wuziNum = '2'
      if (!draft.photos.photos.length) await draft.photos.put(localFile('a.jpg'))
    },
    save: ({ save }) => save(),
    record: 'POST /Material/saveRuku',
    untold: 'GET /Material/saveFujian: nobody is told which attachments an item has',
  },
]

walkRoads(roads)
