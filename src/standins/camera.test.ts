import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { settled } from '../../test/client'
import FeedbackHost from '@/core/FeedbackHost.vue'
import { commands } from './camera'

let write = (_file: string) => {}
vi.mock('./pickFile', () => ({ pickFile: async () => new Blob() }))
vi.mock('./pictures', () => ({ keepPicture: () => new Promise<string>(done => (write = done)) }))

test('nothing can be tapped while a chosen picture is written, and nothing is seen of that unless it takes long', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const page = document.createElement('div')
  const app = createApp(FeedbackHost)
  app.mount(page)
  const cover = () => page.querySelector('.shade-busy')
  const chosen = commands.choosePhoto('{}')
  await settled()
  expect(cover()?.textContent).toBe('')
  await vi.advanceTimersByTimeAsync(1000)
  expect(cover()?.textContent).toBe('请稍候...')
  write('photo.jpg')
  expect(await chosen).toBe('photo.jpg')
  await settled()
  expect(cover()).toBeNull()
  app.unmount()
})
