import { beforeEach, expect, test } from 'vitest'
import { no, yes } from '../../../demo/answers'
import { answer, asked, shownScreen, signIn, tapQuestion, toasts } from '../../../test/client'
import { RequestFailed } from '@/core/http'
import { kindOf } from './kinds'
import { newCrossingRecord } from './newCrossingRecord'

beforeEach(() => void signIn('liwei'))

const view = { id: 'd-1', show: '1' }
test.each([
  ['JKJC', 'modifyJckyTaiZhangRecode', { item: 'd-1', type: '1' }],
  ['ZXJC', 'olvuDetectionZxjcForm', { entry: view }],
  ['YHMDJC', 'olvuDetectionYmjcForm', { entry: view }],
  ['JCJLMJKWJC', 'olvuDetectionKwjcForm', { entry: view }],
])('a record of %s opens at once', (code, name, params) => {
  kindOf(code)!.open('d-1')
  expect(shownScreen()).toMatchObject({ name, params })
})

test.each([
  ['GPJDDZCL', '/olvuDetectionClresistance/formForClresistance', 'addDetectionClresistanceReadonly'],
  ['HWJC', '/detect/formForInfrared', 'addInfrared'],
  ['XGJC', '/detect/formForXRay', 'addXRry'],
])('a record of %s opens when the server has it', async (code, path, name) => {
  answer(`POST ${path}`, ({ id }) => (id === 'd-1' ? yes({ id }) : id === 'empty' ? yes(undefined) : no('')))
  for (const id of ['gone', 'empty']) {
    await kindOf(code)!.open(id)
    expect(await tapQuestion('确定')).toBe('记录不存在')
  }
  expect(shownScreen()).toBeUndefined()
  await kindOf(code)!.open('d-1')
  expect(shownScreen()).toMatchObject({ name, params: { item: { id: 'd-1' }, type: '2' } })
})

test('no other text is a kind', () => {
  expect(['LZJC,ZXJC', 'constructor', ''].filter(kindOf)).toEqual([])
})

const tower = { voltageGrade: '220', lineId: 'l', lineName: '线', towerId: 't', towerNo: '1' }
test.each([
  [{ id: 'jk-1' }, 'jk-1', { ...tower, detectionId: 'd-1', hwType: '0' }],
  [
    { ...tower, towerNo: '9' },
    { ...tower, towerNo: '9' },
    { ...tower, towerNo: '9' },
  ],
  [undefined, null, undefined],
])('a new clearance record, where the ledger answers %j', async (t, item, jkItem) => {
  answer('POST /olvuDetectionJcky/getTaiZhangRecodeId', () => ({ t }))
  await newCrossingRecord({ ...tower, detectionId: 'd-1' })
  expect(asked('POST /olvuDetectionJcky/getTaiZhangRecodeId')).toEqual({ towerid: 't' })
  const { name, params } = shownScreen()!
  expect(name).toBe('addJckyTaiZhangRecodeNew')
  expect(params).toEqual({ type: '0', item, jkItem })
})

test('a ledger that refuses to answer has not said that it lacks the crossing', async () => {
  answer('POST /olvuDetectionJcky/getTaiZhangRecodeId', () => no('系统错误'))
  await expect(newCrossingRecord(tower)).rejects.toBeInstanceOf(RequestFailed)
  expect(toasts()).toEqual(['系统错误'])
  expect(shownScreen()).toBeUndefined()
})
