import { expect, test } from 'vitest'
import { answer, askedAll, shownScreen, signIn, toasts } from '../../../test/client'
import { goto, gotoDetail } from '@/core/screens'
import { handSignature } from '@/domain/approvals/signatures'
import { signing } from '@/kit/signature/signing'
import { signCtrl, type SignParams } from './sign'

const picture = 'data:image/png;base64,iVBORw0KGgo='
const sent = () => askedAll('POST /flowSign/signSave').map(seen => seen.json)
const shownPad = () => signing(signCtrl(shownScreen()!.params as SignParams))

test('a form is answered the stored path; an empty pad, a refusal and a missing path keep the screen', async () => {
  signIn()
  goto('signList')
  const path = handSignature('审批签名', 'user')
  const pad = shownPad()
  await pad.save()
  expect([toasts(), sent()]).toEqual([['请先签名'], []])

  pad.image.value = picture
  for (const reply of [{ status: 1, flag: '图片过大' }, { status: 0 }]) {
    answer('POST /flowSign/signSave', () => reply)
    await pad.save()
    expect([shownScreen()?.name, toasts().at(-1)]).toEqual(['sign', reply.flag ?? '签名保存失败，请重试'])
  }
  answer('POST /flowSign/signSave', () => ({ status: 0, t: '/sign/1.png' }))
  await pad.save()
  expect([await path, shownScreen()?.name]).toEqual(['/sign/1.png', 'signList'])
})

test('a form may store the drawing in a way of its own', async () => {
  signIn()
  goto('signList')
  const path = handSignature('安装签名', { name: '马林' }, async () => '/photo/1.png')
  const pad = shownPad()
  pad.image.value = picture
  await pad.save()
  expect([await path, sent()]).toEqual(['/photo/1.png', []])
})

test('a pending item is signed against its record', async () => {
  const { id: userid } = signIn()
  goto('signList')
  gotoDetail('sign', { title: '请假', objId: 'o-1', taskId: 't-1' })
  const pad = shownPad()
  pad.image.value = picture
  await pad.save()
  expect(sent()).toEqual([{ objId: 'o-1', taskId: 't-1', messageId: '', userid, base64Str: picture }])
  expect(shownScreen()?.name).toBe('signList')
})
