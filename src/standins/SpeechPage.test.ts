import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { settled } from '../../test/client'
import SpeechPage from './SpeechPage.vue'

test('what the user has mended in the recognised text stays when he speaks on', async () => {
  const recognition = { start: vi.fn(), stop: vi.fn(), onresult: (_event: object) => {} }
  vi.stubGlobal('SpeechRecognition', function SpeechRecognition() {
    return recognition
  })
  const app = createApp(SpeechPage)
  app.mount(document.createElement('div'))
  await settled()
  const results = [[{ transcript: '三号塔绝缘子' }], [{ transcript: '破损' }]]
  recognition.onresult({ results: results.slice(0, 1), resultIndex: 0 })
  await settled()
  const field = document.querySelector('textarea')!
  expect(field.value).toBe('三号塔绝缘子')
  field.value = '003号塔绝缘子'
  field.dispatchEvent(new Event('input'))
  recognition.onresult({ results, resultIndex: 1 })
  await settled()
  expect(field.value).toBe('003号塔绝缘子破损')
  app.unmount()
})
