import { expect, test } from 'vitest'
import { Reply } from '../../demo/answers'
import { answer, askedAll, client, localFile, settled, signIn } from '../../test/client'
import { outbox, reloadOutbox, sendFile, sendWaiting } from './outbox'

const photo = (name: string) => ({ file: localFile(name), url: '/image/upload', fields: { opid: 'r1' }, owner: 'r1' })
const upload = 'POST /image/upload'

test.each([
  ['the connection is gone', () => new Reply(-1)],
  ['the server errs', () => new Reply(500)],
  ['a login page comes back', () => '<html>login</html>'],
  ['the server does not give an id', () => ''],
])('a file stays on the phone when %s, and goes up once later, also after a restart', async (_case, refusal) => {
  signIn()
  answer(upload, refusal)
  await expect(sendFile(photo('a.jpg'))).rejects.toThrow()
  expect(outbox.entries.map(entry => entry.state)).toEqual(['failed'])
  expect(client.files.size).toBe(1)

  reloadOutbox()
  answer(upload, () => 'pic-1')
  // a tap and the return of the connection at the same time
  await Promise.all([sendWaiting('r1'), sendWaiting()])
  expect(askedAll(upload)).toHaveLength(2)
  expect(askedAll(upload)[1]).toMatchObject({ params: { opid: 'r1' }, files: [{ field: 'file', name: 'a.jpg' }] })
  expect([outbox.entries.length, client.files.size]).toEqual([0, 0])
})

test('what one user left is not sent in the name of the next', async () => {
  signIn('liwei')
  answer(upload, () => new Reply(-1))
  await expect(sendFile(photo('a.jpg'))).rejects.toThrow()
  signIn('wangfang')
  answer(upload, () => 'pic-1')
  expect(await sendWaiting()).toBe(0)
  await settled()
  expect(askedAll(upload)).toHaveLength(1)
  expect(client.files.size).toBe(1)
})
