import { expect, test } from 'vitest'
import { createApp, nextTick } from 'vue'
import { lifeKey, newLife } from '@/core/screens'
import { pagedList } from '@/kit/list/pagedList'
import { openScreen, settled } from '../../../test/client'
import ReportFrame from './ReportFrame.vue'

test('a description that the reporter has corrected stands in the list of his reports when he comes back', async () => {
  const record = { id: 'a', recordRemarks: '绝缘子破损一片' }
  const life = newLife()
  const {
    ctrl: list,
    cover,
    show,
  } = openScreen(() => pagedList(async () => ({ rows: [{ ...record }], more: false })), life)
  const page = { view: 'defects' as const, report() {}, defects: async () => {} }
  const html = document.createElement('div')
  const app = createApp(ReportFrame, { page, list, next: '' }).provide(lifeKey, life)
  app.mount(html)
  await settled()
  cover()
  record.recordRemarks = '绝缘子破损两片'
  await settled(show())
  await nextTick()
  expect(html.textContent).toContain('绝缘子破损两片')
  app.unmount()
})
