import { find } from '../../../../demo/risk/riskWorkflow'
import { road } from '../../../../test/roads'
import { batchShenheCtrl } from './batchShenhe'

const id = 'danger-l-qd-002'
const taskDefinitionKey = 'fxsh_simple'
const marked = {
  records: [{ id, taskDefinitionKey, task: { taskDefinitionKey } }],
  list: { url: '/dangerUpgrades/defectsTodoList', params: { dangerRecordType: 2, dangerSources: 2, type: '0' } },
}
road('several risks are reviewed at once', {
  as: 'wangfang',
  state: 'batchShenheUpgrades',
  open: () => batchShenheCtrl({ item: `${id},`, type: '2', page: 'defectsUpgradesShenHe', marked }),
  async fill({ groups }) {
    for (const group of groups.groups) groups.choose(group, '1')
  },
  changes({ groups }) {
    if (groups.groups.length) groups.choose(groups.groups[0], '2')
  },
  save: ({ sumbit }) => sumbit(),
  record: 'GET /dangerUpgrades/updateBatchDangerRecord',
  single: true,
  takes: 480_000,
  overtakes: world => Object.assign(find(world, id)!, { taskDefinitionKey: 'fxbhsh_simple' }),
})
