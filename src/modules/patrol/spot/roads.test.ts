import { localFile } from '../../../../test/client'
import { type Road, walkRoads } from '../../../../test/roads'
import { suiShouPaiForUploadCtrl } from './suiShouPaiForUpload'

const roads: Road<ReturnType<typeof suiShouPaiForUploadCtrl>>[] = [
  {
    name: 'a spot photo record is sent',
    from: 'suiShouPai',
    open: () => suiShouPaiForUploadCtrl('picture'),
    async fill({ draft }) {
      await draft.ready()
      draft.form.content = '塔材缺失'
      while (draft.photos.photos.length < 2) await draft.photos.put(localFile(`spot-${draft.photos.photos.length}.jpg`))
    },
    save: ({ upLoad }) => upLoad(),
    record: 'POST /pat/addOlvuPatRecord',
  },
]

walkRoads(roads)
