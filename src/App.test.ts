import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { settled, shownScreen, signIn } from '../test/client'
import App from './App.vue'
import { goto } from './core/screens'

test('an open page still answers when the clock of the phone has been set back', async () => {
  signIn()
  goto('sysUserHealthDayList')
  const page = document.createElement('div')
  document.body.append(page)
  const app = createApp(App)
  app.mount(page)
  const row = () => page.querySelector<HTMLElement>('.row.tappable')
  await vi.waitFor(() => expect(row()).toBeTruthy())
  vi.setSystemTime(Date.now() - 3_600_000)
  row()!.click()
  await settled()
  expect(shownScreen()?.name).toBe('sysDayReportDetails')
  app.unmount()
  page.remove()
})
