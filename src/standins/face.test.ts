import { expect, test, vi } from 'vitest'
import { toasts } from '../../test/client'
import { face } from '@/plugins/face'
import { phone } from '@/plugins/phone'
import { standIn } from '.'

vi.mock('./camera', () => ({ photograph: async () => 'any face' }))

test('what passes in a browser is refused in a shell without the face service', async () => {
  phone.exec = standIn
  const statuses = async () => [
    (await face.register('QAV_liwei', '泉城', 'picture'))?.status,
    (await face.recognise('QAV_liwei', 'g-1'))?.status,
  ]
  expect(await statuses()).toEqual(['ok', 'ok'])
  phone.inShell = () => true
  expect(await statuses()).toEqual(['failed', 'failed'])
  expect(toasts()).toEqual(['此客户端不支持人脸识别，请使用密码登录'])
})
