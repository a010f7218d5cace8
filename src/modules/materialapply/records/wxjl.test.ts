import { beforeEach, expect, test } from 'vitest'
import { answers } from '../../../../demo/materials/applications'
import { code, takeOut, unitByCode } from '../../../../demo/materials/stock'
import {
  answer,
  askedAll,
  client,
  failure,
  openScreen,
  question,
  settled,
  signIn,
  silence,
} from '../../../../test/client'
import { wxjlCtrl } from './wxjl'

beforeEach(() => void signIn('tianjing'))

test('a repair that a colleague has registered meanwhile keeps what he has written', async () => {
  const { mcrId: id } = takeOut(unitByCode(client.world, code(33).id)!, '070')
  const { mcontent, save } = openScreen(() => wxjlCtrl({ id, materialName: '验电器' })).ctrl
  answers['POST /Material/saveWxJl']({}, client.world, {
    json: { id, mUser: 'u-liwei', mcontent: '更换电池' },
  } as never)
  mcontent.value = '更换伸缩杆'
  await settled(save())
  expect(question()?.text).toBe('该物资的维修已登记，请勿重复登记。')
  expect(askedAll('POST /Material/saveWxJl')).toEqual([])
})

test('a repair is registered also when the server fails to say whether it still waits for that, but not without signal', async () => {
  const { mcrId: id } = takeOut(unitByCode(client.world, code(33).id)!, '070')
  const { mcontent, save } = openScreen(() => wxjlCtrl({ id, materialName: '验电器' })).ctrl
  mcontent.value = '更换伸缩杆'
  answer('GET /Material/findWxWdjList', silence)
  await expect(save()).rejects.toThrow()
  expect(askedAll('POST /Material/saveWxJl')).toEqual([])
  answer('GET /Material/findWxWdjList', failure)
  await save()
  expect(askedAll('POST /Material/saveWxJl')).toHaveLength(1)
})

test('an earlier repair of the same item does not pass for the one whose save was lost', async () => {
  const { mcrId: id } = takeOut(unitByCode(client.world, code(33).id)!, '070')
  const url = 'POST /Material/saveWxJl'
  answer('GET /Material/getWzWxJl', () => ({ status: '0', t: [{ id, mcontent: '更换电池' }] }))
  answer(url, failure)
  const { mcontent, save } = openScreen(() => wxjlCtrl({ id, materialName: '验电器' })).ctrl
  mcontent.value = '更换伸缩杆'
  await expect(save()).rejects.toThrow()
  answer(url)
  await save()
  expect(askedAll(url)).toHaveLength(2)
})
