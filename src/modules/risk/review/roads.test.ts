import { type Road, walkRoads } from '../../../../test/roads'
import { batchShenheCtrl } from './batchShenhe'

const batch: Road<ReturnType<typeof batchShenheCtrl>> = {
  name: 'several risks are reviewed at once',
  as: 'wangfang',
  from: 'defectsUpgradesShenHe',
  state: 'batchShenheUpgrades',
  open: () => batchShenheCtrl({ item: 'danger-l-qd-002,', type: '2', page: 'defectsUpgradesShenHe' }),
  async fill({ loading, groups }) {
    if (!loading.ready) await loading.again()
    for (const group of groups.groups) groups.choose(group, '1')
  },
  save: ({ sumbit }) => sumbit(),
  record: 'GET /dangerUpgrades/updateBatchDangerRecord',
  single: true,
  untold: 'GET /dangerUpgrades/updateBatchDangerRecord: no request names the records of a batch',
}

walkRoads([batch])
