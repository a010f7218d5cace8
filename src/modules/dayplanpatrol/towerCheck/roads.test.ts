import { localFile } from '../../../../test/client'
import { type Road, walkRoads } from '../../../../test/roads'
import { jiaoyanTowerCtrl } from './jiaoyanTower'

const check: Road<ReturnType<typeof jiaoyanTowerCtrl>> = {
  name: 'a tower’s place is checked',
  as: 'liwei',
  from: 'manualPatrolList',
  state: 'jiaoyanTower',
  open: () => jiaoyanTowerCtrl({ item: { towerId: 'l-qd-001' } }),
  async fill({ getDingWei, photos }) {
    await getDingWei()
    if (!photos.photos.length) await photos.put(localFile('tower.jpg'))
  },
  save: ({ submitTower }) => submitTower(),
  record: 'POST /image/uploadImageForNewURL',
  onSite: true,
  untold: 'nobody lists the checks',
}

walkRoads([check])
