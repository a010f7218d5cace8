import { type Road, walkRoads } from '../../../../test/roads'
import { client, localFile } from '../../../../test/client'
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
    changes: ({ draft }) => (draft.entered.remark = '特殊巡视'),
    keepsFirst: true,
    /** The first photo begins the record. */
    async save({ steps, completeOP }) {
      for (const { item, photos } of steps) {
        client.script['Camera takePicture'] = () => localFile(`shot-${item.fileType}.jpg`)
        if (!photos.photos.length) await photos.add()
      }
      await completeOP()
    },
    goesOn: true,
    isDone: ({ draft }) => !draft.form.remark,
    record: 'POST /security/addOlvuJobRecord',
  },
]

walkRoads(roads)
