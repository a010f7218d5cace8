import { expect, test } from 'vitest'
import { tapChoice } from '../../../test/choices'
import { settled } from '../../../test/client'
import { endClient, form, keptForm, open, type } from '../../../test/forms'
import { fill } from '@/kit/form/fields'
import { dunShouTaskAddCtrl } from './dispatch/dunShouTaskAdd'
import { renwupaifaCtrl } from './dispatch/renwupaifa'
import { messagePushCtrl } from './monitoring/pictures/messagePush'
import { warningDetailCtrl } from './monitoring/warnings/warningDetail'

const task = { id: 'gt-1', taskName: '泉东线外破蹲守' }
const picture = { id: 'p-1', equipid: 'cam-l-qd-001', filepath: '/a.jpg' }

keptForm('a guarding point, with co-guards of two offices', {
  as: 'wangfang',
  state: 'renwupaifa',
  params: { item: task },
  open: () => renwupaifaCtrl({ item: task }),
  async fill({ form: point, guardFields }) {
    for (const [office, guard] of [
      ['输电运维一班', 'u-liwei'],
      ['输电运维二班', 'u-zhaolei'],
    ]) {
      await settled(fill(guardFields[0], point))
      await tapChoice(office)
      point.palyers = [...point.palyers, guard]
    }
  },
  entered: ({ form: { officeId, palyers }, players }) => [officeId, palyers, players.rows],
})
keptForm('a guarding task with its rules', {
  as: 'wangfang',
  state: 'dunShouTaskAdd',
  open: dunShouTaskAddCtrl,
  fill({ form: made, fields }) {
    type(fields, made, { taskName: '元旦保电' })
    made.rules = ['gr-1', 'gr-3']
  },
  entered: ({ form: { taskName, rules } }) => [taskName, rules],
})
keptForm('the people who get a picture', {
  as: 'wangfang',
  state: 'messagePush',
  params: { item: picture },
  open: () => messagePushCtrl(picture),
  fill: ({ offices, staffOf, people }) => people.tap(staffOf(offices.value[0])[0]),
  entered: ({ people }) => people.keys,
})

test('an answer that was begun from a message comes back when its warning is opened from the list', async () => {
  const warning = form({
    as: 'liwei',
    state: 'warnPictureDetail',
    params: { item: 'warn-1' },
    open: () => warningDetailCtrl({ kind: 'warning', item: 'warn-1' }),
    fill: ({ fkRemark }) => (fkRemark.value = '吊车已撤'),
    entered: ({ fkRemark }) => fkRemark.value,
  })
  // what `openMessage` opens a record with
  const params = { item: 'warn-1', messageFlag: '1', messageId: 'm-1', item_yjDsTaskDetail: { id: 'warn-1' } }
  const { ctrl } = await open({ ...warning, params })
  warning.fill(ctrl)
  await settled()
  endClient()
  expect(warning.entered((await open(warning)).ctrl)).toBe('吊车已撤')
})
