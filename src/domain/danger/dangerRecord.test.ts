import { expect, test, vi } from 'vitest'
import { answer, asked, signIn, silence } from '../../../test/client'
import { updateBackLog } from './backLog'
import { parameterForURL } from './dangerRecord'

test.each([
  ['/form?a=1&roleType=2#top', '2'],
  ['/form?roleType=2', '2'],
  ['/form?roleType=%E4%B8%80&a=1', '%E4%B8%80'],
  ['/form?myroleType=2', undefined],
  [undefined, undefined],
])('the role type in %s is %s', (url, value) => {
  expect(parameterForURL(url, 'roleType')).toBe(value)
})

test('the to-do list that a report adds to does not stop it', async () => {
  signIn()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  answer('POST /backLog/updateBackLog', silence)
  await updateBackLog(1, 't-1', 3)
  const sent = { userId: 'u-liwei', type: '1', towerId: 't-1', dangerType: '3' }
  expect(asked('POST /backLog/updateBackLog')).toEqual(sent)
})
