/*
 * Checks that an upload begun before the screens are loaded is still under way, and marked unsure,
 * once they are.
 */
import { expect, test } from 'vitest'
import { answer, localFile, settled, signIn } from '../../test/client'
import { keepFile, outbox } from '@/core/outbox'
import { replaceTable } from '@/core/screenTable'

test('a file that the last run has left may set out before the screens are there', async () => {
  signIn()
  const { sendWaiting } = await import('@/core/afterLogin')
  await settled()
  // The upload gets no answer, so it is still running when the screens are added.
  answer('POST /image/upload', () => new Promise(() => {}))
  keepFile({ file: localFile('a.jpg'), url: '/image/upload', fields: {}, owner: 'r1' })
  await settled(sendWaiting())
  replaceTable({})
  await import('.')
  await settled()
  expect(outbox.entries).toMatchObject([{ state: 'sending', unsure: true }])
})
