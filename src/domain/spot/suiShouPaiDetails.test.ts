import { expect, test } from 'vitest'
import { askedAll, client, opened, question, settled, signIn } from '../../../test/client'
import { recordIn } from '../../../test/roads'
import { suiShouPaiDetailsCtrl } from './suiShouPaiDetails'

test("an audit does not replace that of a colleague, who was quicker while the record's clips were played", async () => {
  signIn('wangfang')
  const ctrl = await opened(() => suiShouPaiDetailsCtrl('spot-1'))
  const record = recordIn(client.world, 'spot-1')
  Object.assign(record, { auditState: '2', auditContent: '已派单', auditUser: 'u-sunhao' })
  ctrl.state.opinion = '属实'
  await settled(ctrl.audit())
  expect(question()?.text).toContain('该记录已进入下一步，您的提交未被采用')
  expect(askedAll('POST /pat/updateOlvuPatRecord')).toEqual([])
})
