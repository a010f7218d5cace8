import { road } from '../../../../test/roads'
import { dunShouTaskAddCtrl } from './dunShouTaskAdd'
import { renwupaifaCtrl } from './renwupaifa'

const entered = {
  officeId: 'o-1',
  userId: 'u-liwei',
  userName: '李伟',
  dundianRange: '2',
  lineId: 'l-qd',
  dundianType: '1',
  objectId: 'l-qd-007',
}
road('a point joins a guarding task', {
  as: 'wangfang',
  state: 'renwupaifa',
  open: () => renwupaifaCtrl({ item: { id: 'gt-1', taskName: '泉东线外破蹲守' } }),
  fill: ({ form }) => void Object.assign(form, entered, { locationName: form.locationName || '007号塔' }),
  next: ({ form }) => void (form.locationName = '008号塔'),
  changes: ({ form }) => void (form.locationName = '007号塔东侧'),
  save: ({ sumbit }) => sumbit(),
  record: 'POST /dunshou/save',
})
road('a guarding task is made', {
  as: 'wangfang',
  open: dunShouTaskAddCtrl,
  async fill({ form, rules }) {
    if (!rules.rows.length) await rules.refresh()
    const chosen = { themeId: 'theme-1', dundianType: '1', dundianLevel: '1', taskType: '1', shootLimit: '1' }
    Object.assign(form, chosen, { taskName: form.taskName || '元旦保电', rules: ['gr-1'] })
  },
  next: ({ form }) => void (form.taskName = '春节保电'),
  changes: ({ form }) => void (form.taskName = '跨年保电'),
  save: ({ sumbit }) => sumbit(),
  record: 'POST /dunshou/insertDunShouTask',
  untold: 'the list does not say when a task was made, and each crew may guard the same event',
})
