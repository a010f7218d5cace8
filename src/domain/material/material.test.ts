import { answer, question, signIn, toasts } from '../../../test/client'
import { beforeEach, expect, test } from 'vitest'
import { judgeSave, materialPage, systemError } from './answers'
import { checkQrCode, getMaterialId, isCount, readLabel } from './labels'
import { spaceCascade } from '@/modules/materialstock/labels/spaces'

beforeEach(() => void signIn('tianjing'))

test.each([
  ['abc', { id: 'abc', number: '', remark: '' }],
  ['abc,BM1,备注,x,y', { id: 'abc', number: 'BM1', remark: '备注' }],
])('the label %s', (text, label) => expect(readLabel(text)).toEqual(label))

test('a count is digits alone, not all of them zeros', () => {
  expect(['7', '007', '0', '-1', '1.5', ' 2', '2a', '', undefined].filter(isCount)).toEqual(['7', '007'])
})

test('bare answers: an id of digits stays a text, and an envelope frees no label', async () => {
  answer('GET /Material/getMaterialIdByQrCode', () => '1024')
  answer('GET /Material/checkQrCode', () => ({ status: '-1' }))
  expect(await getMaterialId('x')).toBe('1024')
  expect(await checkQrCode('x')).toBe(false)
})

test.each([
  [{ status: 0 }, 'saved', undefined],
  [{ status: '2' }, 'leave', '未获取审批人'],
  [{ status: '-1' }, 'stay', systemError],
  [{ status: '1', t: '库存不足' }, 'stay', '库存不足'],
  [{ status: '7' }, 'stay', '保存失败！'],
])('the save answered by %j', (given, outcome, said) => {
  const refusals = { 2: { text: '未获取审批人', leave: true } } as const
  expect(judgeSave({ t: undefined, ...given }, { success: '0', refusals })).toBe(outcome)
  expect(question()?.text).toBe(said)
})

test('an answer that names no status leaves a save in doubt, and does not read as saved', () => {
  expect(() => judgeSave({ t: undefined, flag: '保存成功' }, { success: ['0', '1'] })).toThrow()
  expect([question(), toasts()]).toEqual([undefined, ['服务器返回了无法识别的内容，请稍后再试!']])
})

test('a list that the server failed to make does not look empty', async () => {
  answer('GET /list', ({ status }) => ({ status, t: '没有数据' }))
  const page = (status: string) => materialPage(1, { method: 'get', url: '/list', params: { status } })
  expect(await page('1')).toEqual({ rows: [], more: false })
  expect(question()).toBeUndefined()
  expect(await page('-1')).toEqual({ refused: systemError })
  expect(question()?.text).toEqual(systemError)
})

test('an area brings its first shelf and space; one without shelves leaves none of the one before', async () => {
  const { place, chooseArea, show, nameOf } = spaceCascade({ first: true, noSpaces: '无货位' })
  await chooseArea('area-2')
  expect(nameOf('spaceId')).toBe('C-1-1')
  await Promise.all([chooseArea('area-1'), chooseArea('area-4')])
  expect(place).toEqual({ mwaId: 'area-4', msId: '', spaceId: '' })
  expect(toasts()).toEqual(['该库区下暂无货架！'])
  await show({ mwaId: 'area-1', msId: 'shelf-1', spaceId: 'cs-3' })
  expect(nameOf('mwaId')).toBe('备品备件库')
  expect(nameOf('msId')).toBe('A货架')
  expect(nameOf('spaceId')).toBe('A-2-1')
})
