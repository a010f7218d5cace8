import { expect, test, vi } from 'vitest'
import { answer, asked, client, signIn, silence } from '../../test/client'
import { phone } from '@/plugins/phone'
import { context } from './context'
import { playVoice, vibrate } from './prompts'

test('vibrates and speaks only for users who have it switched on', async () => {
  signIn()
  context.serverStaticUrl = 'http://demo.test/static'
  answer('POST /sys/shake', () => ({ status: 1, t: 0 }))
  await vibrate(1200)
  answer('POST /openInform', () => ({ t: 1 }))
  answer('POST /iflytek/speak', () => ({ url: 'voice/1.mp3' }))
  await playVoice('附近没有可以签到的杆塔')
  expect({ native: client.native, spoken: asked('POST /iflytek/speak') }).toEqual({ native: [], spoken: undefined })

  answer('POST /sys/shake', () => ({ status: 1, t: 1 }))
  await vibrate(1200)
  answer('POST /openInform', () => ({ t: 0 }))
  await playVoice('附近没有可以签到的杆塔')
  expect(client.native[0][2].slice(0, 2)).toEqual([9, 1200])
  expect(asked('POST /iflytek/speak')).toEqual({ content: '附近没有可以签到的杆塔' })
  expect(phone.play).toHaveBeenCalledWith('http://demo.test/static/voice/1.mp3')
})

test('what only accompanies the work does not stop it', async () => {
  signIn()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const key of ['POST /sys/shake', 'POST /openInform']) answer(key, silence)
  await Promise.all([vibrate(1000), playVoice('好')])
})
