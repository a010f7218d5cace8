import { type Road, shot, walkRoads } from '../../../../test/roads'
import { client } from '../../../../test/client'
import { XunshiSbCtrl } from './photoRecord'

const roads: Road<ReturnType<typeof XunshiSbCtrl>>[] = [
  {
    name: 'one thing after the other is photographed for a supervision',
    as: 'wangfang',
    from: 'aqgklist',
    open: () => XunshiSbCtrl({}),
    async fill({ draft }) {
      draft.entered.remark ||= '夜间巡视'
    },
    /** The first photo begins the record. */
    async save({ steps, completeOP }) {
      client.script['Camera takePicture'] = shot
      for (const { photos } of steps) if (!photos.photos.length) await photos.add()
      await completeOP()
    },
    goesOn: true,
    isDone: ({ draft }) => !draft.form.remark,
    record: 'POST /security/addOlvuJobRecord',
  },
]

walkRoads(roads)
