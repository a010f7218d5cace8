import { type Road, walkRoads } from '../../../../test/roads'
import { client, localFile } from '../../../../test/client'
import { addDayReportCtrl } from './dayReportForm'

const roads: Road<ReturnType<typeof addDayReportCtrl>>[] = [
  {
    name: 'the day of a project is reported',
    as: 'zhouqiang',
    from: 'olvuJobDayReportList1',
    open: () => addDayReportCtrl({ item: { id: 'sc-1', dutyId: 'pj-1' } }),
    async fill({ state, draft, parts }) {
      if (!state.ready) await state.again()
      Object.assign(draft.form, { percent: '50', remarks: '完成放线' })
      const photos = parts[0].photos!
      client.script['Camera takePicture'] = () => localFile('shot.jpg')
      if (!photos.photos.length) await photos.add()
    },
    save: ({ save }) => save(),
    isDone: ({ draft }) => !draft.form.percent,
    record: 'POST /olvuJobRec/saveDayReport',
  },
]

walkRoads(roads)
