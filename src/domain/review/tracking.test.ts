import { beforeEach, expect, test, vi } from 'vitest'
import { createApp, h } from 'vue'
import { sendWaiting } from '@/core/outbox'
import { lifeKey, newLife } from '@/core/screens'
import { Reply } from '../../../demo/answers'
import { answers as risk } from '../../../demo/risk/risk'
import {
  answer,
  asked,
  askedAll,
  client,
  failure,
  halfAMinutePasses,
  loseAnswers,
  openScreen,
  settled,
  sheet,
  signIn,
  toasts,
} from '../../../test/client'
import { trackingRecords } from './tracking'
import TrackingRecords from './TrackingRecords.vue'

const upload = 'POST /image/upload'
beforeEach(() => void signIn('liwei'))

test('a tracking record is created once, and its files follow it under its own id', async () => {
  const { ctrl } = openScreen(() => trackingRecords({ fields: () => ({ typeName: 'x' }) }))
  const create = 'POST /danger/tailDangerous'
  answer('POST /danger/findTailDangerList', () => ({ status: '0', t: [] }))
  answer(create, () => ({ status: '9', flag: '记录已闭环' }))
  await ctrl.tailRecordData({ id: 'r1', towerName: '001号塔' })
  ctrl.draft.entered.remark = '已加固'
  await ctrl.tailDanger()
  expect(askedAll(create)).toEqual([])
  await ctrl.draft.photos.take()
  await ctrl.draft.photos.take()
  await ctrl.tailDanger()
  expect(toasts()).toContain('记录已闭环')
  expect(askedAll(upload)).toEqual([])

  answer(create, () => ({ status: '0', t: { id: 't1' } }))
  answer(upload, () => (askedAll(upload).length === 1 ? failure() : 'pic'))
  await ctrl.tailDanger()
  expect(toasts().at(-1)).toContain('还有1个文件未上传')
  await sendWaiting('t1')
  expect(askedAll(create)).toHaveLength(2)
  expect(asked(create)).toEqual({ recordId: 'r1', opuser: 'u-liwei', remark: encodeURI('已加固'), typeName: 'x' })
  expect(askedAll(upload).map(({ params }) => [params.opid, params.type])).toEqual(Array(3).fill(['t1', 'gzpz']))
  expect(ctrl.draft).toMatchObject({ isSaved: false, form: { remark: '' }, photos: { photos: [] } })
})

test('a tracking record whose answer got lost is not made twice', async () => {
  const { ctrl } = openScreen(() => trackingRecords())
  const create = 'POST /danger/tailDangerous'
  await ctrl.tailRecordData({ id: 'danger-l-qd-002' })
  const save = async () => {
    ctrl.draft.entered.remark = '已加固'
    await ctrl.draft.photos.take()
    return ctrl.tailDanger()
  }
  await save()
  vi.setSystemTime(Date.now() + 180_000)
  answer(create, (params, world, call) => {
    risk[create](params, world, call)
    return new Reply(-1)
  })
  // the same words as before are another note all the same
  await expect(save()).rejects.toThrow()
  await ctrl.tailDanger()
  await settled()
  expect(askedAll(create)).toHaveLength(2)
  expect(ctrl.tailDangerList).toHaveLength(2)
  expect(asked(upload)!.opid).toBe(ctrl.tailDangerList[1].id)
})

test('a tracking record is found again though its list had not come before it went out', async () => {
  const { ctrl } = openScreen(() => trackingRecords())
  const [create, list] = ['POST /danger/tailDangerous', 'POST /danger/findTailDangerList']
  const noSignal = () => new Reply(-1)
  answer(list, noSignal)
  await ctrl.tailRecordData({ id: 'danger-l-qd-002' }).catch(() => {})
  ctrl.draft.entered.remark = '已加固'
  await ctrl.draft.photos.take()
  answer(create, (params, world, call) => {
    risk[create](params, world, call)
    return new Reply(-1)
  })
  await expect(ctrl.tailDanger()).rejects.toThrow()
  answer(list, risk[list])
  halfAMinutePasses()
  await ctrl.tailDanger()
  await settled()
  expect(askedAll(create)).toHaveLength(1)
  expect(asked(upload)!.opid).toBe(ctrl.tailDangerList.at(-1)!.id)
})

test.each([
  ['a list that is refused does not tell', { status: '9', flag: '系统繁忙' }, { sent: 1, asks: '没有成功，再次提交' }],
  ['an answer without a list tells', { status: '0' }, { sent: 2, asks: '再查一次' }],
])('%s that a tracking record has not arrived', async (_case, list, expected) => {
  const { ctrl } = openScreen(() => trackingRecords())
  const create = 'POST /danger/tailDangerous'
  await ctrl.tailRecordData({ id: 'danger-l-qd-002' })
  ctrl.draft.entered.remark = '已加固'
  await ctrl.draft.photos.take()
  answer(create, () => new Reply(-1))
  await expect(ctrl.tailDanger()).rejects.toThrow()
  answer('POST /danger/findTailDangerList', () => list)
  halfAMinutePasses()
  await settled(ctrl.tailDanger().catch(() => {}))
  expect({ sent: askedAll(create).length, asks: sheet()?.[0] }).toEqual(expected)
})

test.each([
  ['says when it was made', undefined, '已加固；首次提交于 2026-12-07 09:00:00'],
  ['does not where its text would get too long', 20, '已加固'],
])('a tracking record that goes out only the next day %s, and is found again by that', async (_, longest, expected) => {
  const { ctrl } = openScreen(() => trackingRecords({ longest }))
  const create = 'POST /danger/tailDangerous'
  vi.setSystemTime(new Date(2026, 11, 7, 9))
  await ctrl.tailRecordData({ id: 'danger-l-qd-002' })
  ctrl.draft.entered.remark = '已加固'
  await ctrl.draft.photos.take()
  client.network = 'none'
  await ctrl.tailDanger().catch(() => {})
  client.network = 'wifi'
  vi.setSystemTime(new Date(2026, 11, 8, 8))
  loseAnswers(create)
  await ctrl.tailDanger().catch(() => {})
  await settled(ctrl.tailDanger())
  expect(ctrl.tailDangerList.map(({ remark }) => remark)).toEqual([expected])
})

test('each danger record has a tracking note of its own, which waits for its user', async () => {
  const { ctrl } = openScreen(() => trackingRecords())
  answer('POST /danger/findTailDangerList', () => ({ status: '0', t: [] }))
  await ctrl.tailRecordData({ id: 'r1' })
  ctrl.draft.entered.remark = '已加固'
  await ctrl.draft.photos.take()
  await ctrl.tailRecordData({ id: 'r2' })
  expect(ctrl.draft).toMatchObject({ form: { remark: '' }, photos: { photos: [] } })
  await ctrl.tailRecordData({ id: 'r1' })
  await ctrl.draft.ready()
  expect(ctrl.draft.form.remark).toBe('已加固')
  expect(ctrl.draft.photos.photos).toHaveLength(1)
})

test.each([
  ['tracking_r1', 1],
  ['review_r1', 0],
])('a record that is opened from the unsent ones for %s shows its tracking record %i times', async (draft, times) => {
  const life = { ...newLife(), broughtBack: draft }
  const { ctrl: tracking } = openScreen(() => trackingRecords(), life)
  await tracking.tailRecordData({ id: 'r1' }).catch(() => {})
  const shown = vi.spyOn(Element.prototype, 'scrollIntoView').mockReturnValue()
  const app = createApp(() => h(TrackingRecords, { tracking }))
  app.provide(lifeKey, life)
  app.mount(document.createElement('div'))
  expect(shown).toHaveBeenCalledTimes(times)
})
