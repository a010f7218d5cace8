import { expect, test } from 'vitest'
import { partsOf, voiceEntry } from './markup'

test('a voice message is written as all clients write it, and read back', () => {
  const entry = voiceEntry('1700000000000.amr', 3)
  expect(entry).toBe(
    '[pre id=1700000000000.amr onclick=playThis(this) class=test style=width:120px;margin-top:10px;margin-left:0px;margin-right:0px;]3s&emsp;点击播放[/pre]',
  )
  expect(partsOf(entry)).toEqual([{ kind: 'voice', name: '1700000000000.amr', seconds: 3, width: 120 }])
})

test('only the known forms are more than text', () => {
  const text = '<img src=x onerror=alert(1)> img[javascript:alert(1)] [pre id=a onclick=steal()]x[/pre] '
  expect(partsOf(`${text}img[http://chat/1.jpg]塔号 012`)).toEqual([
    { kind: 'text', text },
    { kind: 'picture', address: 'http://chat/1.jpg' },
    { kind: 'text', text: '塔号 012' },
  ])
})
