import { beforeEach, expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { uavdb } from '@/core/database'
import type { DictItem } from '@/core/dicts'
import { http } from '@/core/http'
import { locals } from '@/core/locals'
import { dictionaries, dictItems } from '@/kit/form/dictionaries'
import { answers, baseData } from '../../../demo/offline/baseData'
import { answer, askedAll, client, signIn, silence, toasts } from '../../../test/client'
import {
  clearanceRule,
  companyConfig,
  downloadBaseData,
  haveBaseData,
  partTemplates,
  patrolContents,
  unitParts,
} from './baseData'

const url = 'GET /offline/findAllList'
beforeEach(() => void signIn('liwei'))

test.each<[string, Record<string, string>, string | undefined]>([
  ['a single row holds for all', { other: 'a' }, 'a'],
  ["the company's own comes first", { qavwgzb: 'a', 'c-jn': 'b' }, 'b'],
  ["else the platform's", { other: 'a', qavwgzb: 'b' }, 'b'],
  ['those of others do not hold', { other: 'a', another: 'b' }, undefined],
  ['no row', {}, undefined],
])('what is configured for a company: %s', async (_case, values, found) => {
  const rows = Object.entries(values).map(([companyId, value]) => ({ id: companyId, code: 'x', value, companyId }))
  baseData(client.world).cList = rows
  await downloadBaseData()
  expect(await companyConfig('x')).toBe(found)
})

test('the base data is fetched once; when old it is renewed, and stays where that fails', async () => {
  expect(await Promise.all([haveBaseData(), haveBaseData()])).toEqual([true, true])
  await haveBaseData()
  expect(askedAll(url)).toHaveLength(1)
  locals.setObject('baseData', { serverUrl: context.serverUrl, time: 0, userId: context.user.id })
  answer(url, () => ({ status: '0' }))
  expect(await haveBaseData()).toBe(true)
  expect(await companyConfig('olvu_xunshi_bf')).toBe('2')
  expect(askedAll(url)).toHaveLength(2)
})

test('another user of the phone goes on with its base data, and gets his own clearance rules', async () => {
  const key = { voltageGrade: '4', kywType: 'A', kywLevel: 'A1' }
  const rule = { id: 'r', kywType: 'A', kywLevel: 'A1', voltageGrade: '4', protocol: '6' }
  baseData(client.world).olvuJckyConfigs = [rule]
  await haveBaseData()
  signIn('chenfei')
  expect(await haveBaseData()).toBe(true)
  await vi.waitFor(async () => expect((await clearanceRule(key))?.protocol).toBe('6'))
  await haveBaseData()
  expect(askedAll(url)).toHaveLength(2)
})

test('whoever logs in while the download of the last user still runs gets his own', async () => {
  let end = (_answer: object) => {}
  answer(url, () => new Promise(resolve => (end = resolve)))
  const first = haveBaseData()
  answer(url, answers[url])
  signIn('chenfei')
  expect(await haveBaseData()).toBe(true)
  end({ status: '0' })
  await first
})

test('the base data of another deployment is never read', async () => {
  await haveBaseData()
  locals.setObject('baseData', { serverUrl: 'http://elsewhere', time: Date.now(), userId: context.user.id })
  answer(url, silence)
  expect(await haveBaseData()).toBe(false)
  expect(await companyConfig('olvu_xunshi_bf')).toBeUndefined()
  expect(await patrolContents()).toEqual([])
})

test('the base data also serves where the flight app has made no tables yet', async () => {
  await uavdb.run(
    `CREATE TRIGGER none BEFORE INSERT ON olvu_flight_part BEGIN SELECT RAISE(ABORT, 'no such table'); END`,
  )
  expect(await haveBaseData()).toBe(true)
  const secondLevel = baseData(client.world).ruleList.filter(part => part.partLevel === '2')
  expect(await unitParts()).toHaveLength(secondLevel.length)
  expect(await partTemplates()).not.toEqual([])
})

test('a province has its base data from the cloud', async () => {
  context.provincial = '1'
  expect(await haveBaseData()).toBe(true)
  expect(askedAll(url)).toEqual([])
})

test('a form that was never opened with signal has the choices of the base data, and tells of no time-out', async () => {
  await haveBaseData()
  client.network = 'none'
  const ofServer = dictionaries(async () => (await http<DictItem[]>({ method: 'get', url: '/dict' })).t, 'own')
  expect([(await ofServer('hazard_take_measures')())?.length, toasts()]).toEqual([expect.any(Number), []])
  expect(await dictItems('hazard_take_measures')).toContainEqual(expect.objectContaining({ value: '4', label: '清理' }))
  expect(await dictItems('unknown').catch(() => 'failed')).toBe('failed')
})
