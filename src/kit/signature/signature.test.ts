import { expect, onTestFinished, test, vi } from 'vitest'
import { createApp, h, reactive } from 'vue'
import { context } from '@/core/context'
import { ask, goto, lifeKey, stack } from '@/core/screens'
import { question, settled, shownScreen, signIn, tapQuestion } from '../../../test/client'
import SignScreen from './SignScreen.vue'
import type { Signing } from './signing'
import { isMe, type Whose } from './whose'

/** Opens the pad as a form does, and draws its page. */
async function opened(how: Partial<Signing>) {
  // only the browser can draw
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue({ clearRect() {}, fillRect() {} } as never)
  signIn('wujun')
  goto('index')
  const params = reactive({ title: '签名', whose: 'user', ...how }) as Signing
  const answered = ask('gzpSignUser', params)
  const page = document.createElement('div')
  const app = createApp({ render: () => h(SignScreen, { params }) })
  app.provide(lifeKey, stack.at(-1)!.life)
  app.mount(page)
  onTestFinished(() => app.unmount())
  await settled()
  return { params, answered, signer: () => page.querySelector('.signer')?.textContent.trim() }
}

test.each<[string, Whose, boolean, string | undefined, string | undefined]>([
  ['the user', 'user', false, '吴军', undefined],
  ['the user by his id', { id: 'u-wujun', name: '工作负责人' }, false, '工作负责人', undefined],
  ['the user by his name alone', { name: '吴军' }, false, '吴军', undefined],
  ['anyone', 'anyone', false, undefined, undefined],
  ['a person whom the paper does not name', { name: undefined }, false, undefined, undefined],
  ['a colleague', { id: 'u-malin', name: '马林' }, false, '马林', '由马林本人签名？'],
  ['a colleague by his name alone', { name: '马林' }, true, '马林', '由马林本人签名？'],
  ['the user again', 'user', true, '吴军', '是否重新签名？'],
])('the pad names its signer, and asks for him where another holds the phone: %s', async (...row) => {
  const [, whose, replaces, name, text] = row
  const pad = await opened({ whose, replaces })
  expect(pad.signer()).toBe(name && `当前签名人${name}`)
  expect(question()?.text).toBe(text)
  expect(question()?.emphasis).toBe(replaces ? '已有签名，重签后原签名不再保留。' : undefined)
  if (!text) return
  await tapQuestion(question()!.cancel!)
  expect([await pad.answered, shownScreen()?.name]).toEqual([undefined, 'index'])
})

test('each of a crew is asked for by name when the phone is passed on', async () => {
  const pad = await opened({ whose: { name: '马林' } })
  await tapQuestion('是本人')
  pad.params.whose = { name: '赵磊' }
  await settled()
  expect([pad.signer(), question()?.text]).toEqual(['当前签名人赵磊', '由赵磊本人签名？'])
})

test('who has another id on the cloud is known by that', () => {
  signIn('wujun')
  expect([isMe('cloud-1', '吴军'), isMe('cloud-1', '马林')]).toEqual([true, false])
  context.cgUserId = 'cloud-2'
  expect([isMe('cloud-1', '吴军'), isMe('cloud-2', '马林')]).toEqual([false, true])
})
