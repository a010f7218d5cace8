import { localFile } from '../../../../test/client'
import { type Road, walkRoads } from '../../../../test/roads'
import { verification } from './verification'

const roads: Road<ReturnType<typeof verification>>[] = [
  {
    name: 'a tower is verified',
    as: 'wangfang',
    open: () => verification({ id: 'l-qd-002' }, () => {}),
    async fill({ draft, fixes }) {
      await draft.ready()
      while (fixes.left) await fixes.take()
      if (!draft.photos.photos.length) await draft.photos.put(localFile('tower.jpg'))
    },
    save: ({ getDingWei }) => getDingWei(),
    record: 'GET /bas/jiaoYanTower',
    untold: 'POST /image/uploadImageForNewURL: nobody lists the photos of a tower',
  },
]

walkRoads(roads)
