import { localFile } from '../../../../test/client'
import { road } from '../../../../test/roads'
import { jiaoyanTowerCtrl } from './jiaoyanTower'

road('a tower’s place is checked', {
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
})
