import { expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { http } from '@/core/http'
import { store } from '@/core/refusals'
import { transports } from '@/core/transports'
import { recordIn } from '@/kit/list'
import { answer, asked, client, failure, openScreen, settled, signIn, tapSheet } from '../../../test/client'
import { byId } from './lookUps'
import { recordDraft } from './recordDraft'

const standAt = (latitude: number) => (context.lastPosition = { latitude, lontitude: 117.05 })
async function form() {
  const screen = openScreen(() => {
    const draft = recordDraft({ name: 'moment', fresh: () => ({ remarks: '' }) })
    function send() {
      const { time, at } = draft.moment()
      return store({ method: 'post', url: '/save', params: { time, latitude: at?.latitude }, success: '1' })
    }
    const lookUp = byId(async () => recordIn(await http({ method: 'get', url: '/find' }), '1', '0'))
    return { draft, save: draft.saving({ send, lookUp }) }
  })
  await settled()
  return screen
}
/** Somebody enters a record at a tower, and tries to save it. */
async function tryAtTower() {
  signIn()
  vi.setSystemTime('2026-03-02 09:00:00')
  standAt(36.66)
  const { ctrl, leave } = await form()
  ctrl.draft.entered.remarks = '塔材锈蚀'
  await ctrl.save().catch(() => {})
  await settled()
  return { ctrl, leave }
}
const sent = () => ({ ...asked('POST /save') })

test.each([
  ['did not leave the phone', () => void (client.network = 'none')],
  ['got lost on its way', () => void (transports.web = transports.native = async () => ({ status: -1, text: '' }))],
])('a record that %s bears the time and the place of its first try, also on the next day', async (_, loseSignal) => {
  const { web, native } = transports
  loseSignal()
  const { leave } = await tryAtTower()
  leave()
  client.network = 'wifi'
  Object.assign(transports, { web, native })
  answer('GET /find', () => ({ status: '0' }))
  answer('POST /save', () => ({ status: '1' }))
  vi.setSystemTime('2026-03-03 08:00:00')
  standAt(36.7)
  await settled((await form()).ctrl.save())
  expect(sent()).toEqual({ time: '2026-03-02 09:00:00', latitude: '36.66' })
})

test('so does one of which only he can say that it has not arrived', async () => {
  const { web, native } = transports
  transports.web = transports.native = async () => ({ status: -1, text: '' })
  const { leave } = await tryAtTower()
  leave()
  Object.assign(transports, { web, native })
  answer('GET /find', failure)
  answer('POST /save', () => ({ status: '1' }))
  vi.setSystemTime('2026-03-03 08:00:00')
  standAt(36.7)
  await form()
  await tapSheet('没有成功')
  expect(sent()).toEqual({ time: '2026-03-02 09:00:00', latitude: '36.66' })
})

test('a record that the server has refused bears the time and the place at which it is corrected', async () => {
  answer('POST /save', () => ({ status: '0' }))
  const { ctrl } = await tryAtTower()
  vi.setSystemTime('2026-03-02 09:20:00')
  standAt(36.7)
  await settled(ctrl.save())
  expect(sent()).toEqual({ time: '2026-03-02 09:20:00', latitude: '36.7' })
})
