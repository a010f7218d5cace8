import { expect, test } from 'vitest'
import { examTypes, openExam } from '../../../demo/staff/exam'
import { answer, client, opened, openScreen, settled, signIn, silence } from '../../../test/client'
import { keptForm, type } from '../../../test/forms'
import { formsBegun, isLeaveBegun } from '@/domain/local/waiting'
import { tapItem } from '@/kit/form/fields'
import { dataRoleCtrl } from './documents/dataRole'
import { exampaperCtrl } from './exam/exampaper'
import { baseHealthCtrl } from './health/baseHealth'
import { rsApplyFormCtrl } from './leave/rsApplyForm'

const file = { id: 'file-1', dataName: '输电线路巡视安全规程.pdf', rids: '1', path: 'dataCenterIndex' }
const rejected = { id: 'leave-2', taskId: 'task-leave-2', isReadOnly: '1' } as const

keptForm('the corrections of a leave that came back', {
  as: 'wangfang',
  state: 'rsApplyForm',
  params: { item: rejected },
  open: () => rsApplyFormCtrl(rejected),
  fill: ({ fields, apply }) => type(fields, apply, { applyReason: '办理护照' }),
  entered: ({ apply }) => apply.applyReason,
})
keptForm('the verdict on somebody whose code was scanned', {
  as: 'wangfang',
  state: 'examine',
  open: () => baseHealthCtrl('u-liwei', true),
  fill: ({ fields, record }) => tapItem(fields.at(-1)!, record, { value: '1', label: '通过' }, []),
  entered: ({ record }) => record.shenheStatus,
})
keptForm('the roles that may have a document', {
  as: 'sunhao',
  state: 'dataRole',
  params: { item: file },
  open: () => dataRoleCtrl({ item: file }),
  fill: ({ roles, tap }) => tap(roles[2]),
  entered: ({ roles }) => roles.map(({ checked }) => checked),
})

test('before a logout count the answers of an exam that have not gone up, and a begun leave', async () => {
  signIn()
  const [type] = examTypes
  const { ctrl: exam } = openScreen(() =>
    exampaperCtrl({ ...type, id: openExam(client.world, 'u-liwei', type.id).id, photoupload: 0 }),
  )
  const { apply } = await opened(() => rsApplyFormCtrl(''))
  expect([formsBegun(), isLeaveBegun()]).toEqual([[], false])
  answer('POST /exam/saveAnswer', silence)
  exam.answer.value = 'C'
  apply.applyReason = '探亲'
  await settled()
  expect([formsBegun().length, isLeaveBegun()]).toEqual([1, true])
})
