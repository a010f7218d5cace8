import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { feedback } from '@/core/feedback'
import type { Photo } from '@/kit/photos/photoList'
import { answer, opened, settled, signIn } from '../../../test/client'
import { type ReportTower, towerReport } from './towerReport'

test("a refused list of the user's towers is asked for again when he wants to choose from it", async () => {
  signIn('liwei')
  const myTowers = 'GET /bas/getMyTower'
  answer(myTowers, () => ({ status: '9', flag: '系统繁忙' }))
  const form: { tower?: ReportTower } = {}
  const draft = reactive({
    form,
    photos: { photos: [] as Photo[], drop: async () => {} },
    resumed: false,
    beginNext() {},
  })
  const ctrl = await opened(() => towerReport({ draft, list: { refresh: async () => {} } }))
  answer(myTowers, () => ({ status: '0', t: [{ id: 't-1', towerName: '001' }] }))
  await settled(ctrl.chooseAllTower())
  expect(feedback.popups.at(-1)?.props.rows).toMatchObject([{ id: 't-1' }])
  feedback.popups.at(-1)!.done()
})
