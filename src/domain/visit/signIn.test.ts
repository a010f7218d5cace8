import { expect, test, vi } from 'vitest'
import { feedback } from '@/core/feedback'
import { phone } from '@/plugins/phone'
import { client, openScreen, settled, signIn as logIn } from '../../../test/client'
import { signIn } from './signIn'

test('who no longer waits for the position is not checked in when it comes', async () => {
  logIn('liwei')
  vi.useFakeTimers()
  let find = () => {}
  phone.fix = () => new Promise(resolve => (find = () => resolve(client.fix)))
  const options = { object: () => ({}), fields: () => ({}), photo: () => undefined, done: vi.fn() }
  const { ctrl } = openScreen(() => signIn({ titles: ['巡视', '巡视', '巡视'], ...options }))
  const checkIn = ctrl.run().catch(() => {})
  await vi.advanceTimersByTimeAsync(30_000)
  feedback.overlays.at(-1)!.turnAway!()
  await checkIn
  find()
  await settled()
  expect(client.requests.map(({ key }) => key)).toEqual(['GET /Location/getPosition'])
  expect(ctrl.running).toBe(false)
})
