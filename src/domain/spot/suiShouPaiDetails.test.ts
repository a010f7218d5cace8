import { expect, test } from 'vitest'
import { askedAll, client, openScreen, question, settled, signIn } from '../../../test/client'
import { recordIn } from '../../../test/roads'
import { suiShouPaiDetailsCtrl } from './suiShouPaiDetails'

test("an audit does not replace that of a colleague, who was quicker while the record's clips were played", async () => {
  signIn('wangfang')
  const { ctrl } = openScreen(() => suiShouPaiDetailsCtrl('spot-1'))
  await settled()
  const record = recordIn(client.world, 'spot-1')
  Object.assign(record, { auditState: '2', auditContent: '已派单', auditUser: 'u-sunhao' })
  ctrl.state.opinion = '属实'
  void ctrl.audit()
  await settled()
  expect(question()?.text).toContain('该记录已进入下一步，您的提交未被采用')
  expect(askedAll('POST /pat/updateOlvuPatRecord')).toEqual([])
})
