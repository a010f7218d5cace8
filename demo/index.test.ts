/*
 * Checks how requests find their answers: a path known to one server fails with 404 on the other
 * and is noted by `strays`, as is an unknown state. The last test joins small answer tables
 * directly, without the real files.
 */
import { client, signIn, strays } from '../test/client'
import { expect, test } from 'vitest'
import { http } from '@/core/http'
import { gotoNamed } from '@/core/screens'
import { type Call, joinAnswers, replacing } from './answers'

test.each([
  ['cloud', '/bas/chooseTower'],
  ['main', '/base/app/chooseTowerForIndex'],
] as const)('the %s server does not know %s of the other', async (server, url) => {
  signIn()
  await expect(http({ method: 'get', url, server })).rejects.toMatchObject({ status: 404 })
  expect(strays()).toEqual([`nobody answers GET ${url} on the ${server} server`])
})

test('a name that no state carries is noticed', () => {
  gotoNamed('singList')
  expect(strays()).toEqual(['no state singList'])
})

test('an answer is given once, or says that it replaces one, whichever file comes first', () => {
  const towers = { 'GET /x': () => 'tower' }
  const channels = { 'GET /x': replacing(({ channel }, _world, _call, replaced) => channel ?? replaced()) }
  const join = (...files: (typeof channels)[]) => joinAnswers(files.map((answers, at) => [`file ${at}`, answers]))
  expect(() => join(towers, towers)).toThrow('GET /x is answered twice: file 0, file 1')
  expect(() => join(channels)).toThrow('nobody answers')
  // The replacing file stands first on purpose: `replaced()` still reaches the answer of the later
  // file when no channel is given.
  const ask = (params: {}) => join(channels, towers)['GET /x'](params, client.world, {} as Call)
  expect([ask({ channel: 'c' }), ask({})]).toEqual(['c', 'tower'])
})
