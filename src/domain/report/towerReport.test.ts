import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { feedback } from '@/core/feedback'
import { getPosition } from '@/core/position'
import { towers } from '@/domain/local/towers'
import type { Photo } from '@/kit/photos/photoList'
import { answer, client, opened, settled, signIn, tapSheet } from '../../../test/client'
import { type ReportTower, towerReport } from './towerReport'

const form: { tower?: ReportTower } = {}
const draft = reactive({
  form,
  photos: { photos: [] as Photo[], mustStay: () => false, drop: async () => {} },
  resumed: false,
  ready: async () => {},
  beginNext() {},
})
const open = () => opened(() => towerReport({ draft, list: { refresh: async () => {} } }))

test('without signal a report finds the downloaded towers around the phone, with their line, and his own of the last time', async () => {
  signIn('liwei')
  const { latitude, lontitude } = await getPosition()
  const place = { latitude_gps: String(latitude), longitude_gps: String(lontitude) }
  await qavdb.transaction([towers.insert({ id: 't-3', tower_name: '泉东线003', line_id: 'l-qd', ...place })])
  answer('GET /bas/getMyTower', () => ({ status: '0', t: [{ id: 't-1', towerName: '001' }] }))
  await open()
  context.lastPosition = { latitude, lontitude }
  client.network = 'none'
  const ctrl = await open()
  void ctrl.chooseTower()
  await tapSheet('泉东线003')
  expect(draft.form.tower).toMatchObject({ id: 't-3', basCSection: { basCLine: { xlid: 'l-qd' } } })
  expect(ctrl.allTower).toMatchObject([{ id: 't-1', towerName: '001' }])
})

test("a refused list of the user's towers is asked for again when he wants to choose from it", async () => {
  signIn('liwei')
  const myTowers = 'GET /bas/getMyTower'
  answer(myTowers, () => ({ status: '9', flag: '系统繁忙' }))
  const ctrl = await open()
  answer(myTowers, () => ({ status: '0', t: [{ id: 't-1', towerName: '001' }] }))
  await settled(ctrl.chooseAllTower())
  expect(feedback.popups.at(-1)?.props.rows).toMatchObject([{ id: 't-1' }])
  feedback.popups.at(-1)!.done()
})

test('who puts the tower of a report right from the office finds those around its photo', async () => {
  signIn('liwei')
  const { wdgps, jdgps } = client.world.tower('l-qd-002')!
  draft.photos.photos = [{ file: 'a.jpg', preview: '', at: { latitude: wdgps, lontitude: jdgps } } as unknown as Photo]
  client.fix = { ...client.fix, latitude: 36.9 }
  void (await open()).chooseTower()
  await tapSheet('220kV泉东线002号杆塔')
  expect(draft.form.tower?.id).toBe('l-qd-002')
})

test('without signal the downloaded towers around the phone are offered, also where there are none around the photo', async () => {
  signIn('liwei')
  const { latitude, lontitude } = await getPosition()
  const place = { latitude_gps: String(latitude), longitude_gps: String(lontitude) }
  await qavdb.transaction([towers.insert({ id: 't-3', tower_name: '泉东线003', line_id: 'l-qd', ...place })])
  const at = { latitude: Number(latitude) + 1, lontitude }
  draft.photos.photos = [{ file: 'a.jpg', preview: '', at } as unknown as Photo]
  context.lastPosition = { latitude, lontitude }
  client.network = 'none'
  void (await open()).chooseTower()
  await tapSheet('泉东线003')
  expect(draft.form.tower?.id).toBe('t-3')
})
