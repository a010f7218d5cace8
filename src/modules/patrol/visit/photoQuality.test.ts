import { expect, test } from 'vitest'
import { locals } from '@/core/locals'
import { answer, opened, signIn, silence } from '../../../../test/client'
import { photoQuality } from './photoQuality'

test('who has chosen thumbnails gets them on a weak signal too, as the server named them last', async () => {
  signIn('liwei')
  locals.set('yuansuolue_params', '2')
  answer('GET /getAppSetting', () => ({ status: '1', t: { value: '1', remarks: '35' } }))
  const rate = async () => {
    const ctrl = await opened(photoQuality)
    return ctrl.rate
  }
  expect(await rate()).toBe('35')
  answer('GET /getAppSetting', silence)
  expect(await rate()).toBe('35')
})
