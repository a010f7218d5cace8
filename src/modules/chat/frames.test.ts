/*
 * Pins the chat's wire format to exact bytes, checks how tolerant decoding is, and checks which
 * web view a user agent is taken for.
 */
import { expect, test } from 'vitest'
import { chatFrame, decodeBody, decodeModel, heartbeatAnswer, loginFrame, webEngine } from './frames'

const hex = (bytes: Uint8Array) => Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join(' ')
const bytes = (text: string) => Uint8Array.from(text.trim().split(/\s+/), pair => parseInt(pair, 16))
const chrome = 'Mozilla/5.0 (Linux; Android 13) Version/4.0 Chrome/120.0 Mobile Safari/537.36'

// A tag is the field number times 8 plus the wire type: `18 02` is field 3, `cmd`, with value 2.
// Empty fields are left out, so the unknown web view's login lacks `4a` and `52`.
test.each([
  ['heartbeat answer', heartbeatAnswer(), '18 02 38 04'],
  [
    'login',
    loginFrame('u1', chrome),
    '0a 03 31 2e 30 18 01 22 02 75 31 38 01 40 01 4a 06 43 68 72 6f 6d 65 52 05 31 32 30 2e 30 5a 02 75 31',
  ],
  [
    'login from an unknown web view',
    loginFrame('u1', 'robot'),
    '0a 03 31 2e 30 18 01 22 02 75 31 38 01 40 01 5a 02 75 31',
  ],
  [
    'message to a person',
    chatFrame('u1', { receiver: 'u2' }, { content: '你好' }),
    '18 05 22 02 75 31 2a 02 75 32 38 04 5a 02 75 31 7a 08 0a 06 e4 bd a0 e5 a5 bd',
  ],
  [
    'voice message to a group',
    chatFrame('u1', { groupid: 'g1' }, { content: 'v', pcContent: '/a' }),
    '18 05 22 02 75 31 32 02 67 31 38 04 5a 02 75 31 7a 07 0a 01 76 1a 02 2f 61',
  ],
])('%s, byte for byte', (_name, frame, expected) => {
  expect(hex(frame)).toBe(expected)
})

test('fields are read in any order, unknown ones skipped, and an end-group marker ends the message', () => {
  // `80 01` and `82 01` both tag field 16, which the schema lacks. `0c` is the end-group marker,
  // so the sender "x" after it must not replace "u2".
  const frame = decodeModel(
    bytes(`6a 04 31 32 3a 30   80 01 05   7a 03 0a 01 41   82 01 02 ff ff   18 07   22 02 75 32   0c   22 01 78`),
  )
  expect(frame).toMatchObject({ timestamp: '12:0', cmd: 7, sender: 'u2', groupid: '' })
  expect(decodeBody(frame.content)).toEqual({ content: 'A', type: 0, pcContent: '' })
  // Announces nine bytes for the sender but holds only two.
  expect(() => decodeModel(bytes('22 09 75 32'))).toThrow()
})

// The Chrome agent also fits the Safari pattern, so this row depends on the order of the engines.
test.each([
  ['Mozilla/4.0 (compatible; MSIE 9.0; Windows)', 'IE', '9.0'],
  ['Mozilla/5.0 Gecko/20100101 Firefox/115.0', 'Firefox', '115.0'],
  [chrome, 'Chrome', '120.0'],
  ['Opera/9.80', 'Opera', '9.80'],
  ['Mozilla/5.0 (iPhone) Version/16.5 Mobile/15E148 Safari/604.1', 'Safari', '16.5'],
  ['Version/16.5 of something else', '', ''],
])('%s is %s %s', (agent, name, version) => {
  expect(webEngine(agent)).toEqual([name, version])
})
