import { expect, test } from 'vitest'
import { refusal } from '../../demo/refusals'
import { answer, signIn, toasts } from '../../test/client'
import { refusedInWords, store } from './refusals'

const post = (url: string) => ({ method: 'post', url }) as const
const reason = '该杆塔已停运'

test.each([
  // the family of the request says which status means success
  ['/xunjian/save', { status: '0', flag: reason }, reason],
  ['/xunjian/save', { status: 1, flag: '保存成功' }, undefined],
  ['/taiZhang/save', { status: '1' }, '操作未完成，请重试!'],
  ['/task/save', { res: 'N', flag: reason }, reason],
  // its siblings answer the bare text "Y"
  ['/task/deleteTaskForDay', 'N', '操作未完成，请重试!'],
  ['/overhaul/api/overhaul/save', { RT_F: '1', DTS: reason }, reason],
  // its status is not known
  ['/Material/save', { status: '1', flag: '已办结' }, undefined],
  // some requests of the register refuse with "1", others take with it
  ['/bemrDefectRecord/shenheDefect', { status: '0' }, undefined],
  ['/Material/save', { status: '9', flag: reason }, reason],
  ['/Material/save', { status: '200', flag: '保存成功' }, undefined],
  ['/Material/save', { status: '9', flag: '巡视记录未提交成功，不能签退' }, '巡视记录未提交成功，不能签退'],
  ['/Material/save', { status: '0', flag: '处理成功3条，失败0条' }, undefined],
  ['/Material/save', { status: '0', flag: '处理成功3条，失败10条' }, '处理成功3条，失败10条'],
  ['/Material/save', 'error', 'error'],
  ['/Material/save', '', undefined],
])('%s, answered %j, tells %s', async (url, said, told) => {
  signIn()
  answer(`POST ${url}`, () => said)
  expect({ isTaken: await store(post(url)), told: toasts() }).toEqual({ isTaken: !told, told: told ? [told] : [] })
})

test('an answer that neither takes nor refuses a record leaves it in doubt', async () => {
  signIn()
  answer('POST /Material/save', () => ({ status: '7' }))
  // a status above 0: the record may be on the server, and is looked up
  await expect(store(post('/Material/save'))).rejects.toMatchObject({ status: 200 })
  expect(toasts()).toEqual(['服务器返回了无法识别的内容，请稍后再试!'])
})

test("a request's own status goes before that of its family, and the screen's words before the server's", async () => {
  signIn()
  answer('POST /taiZhang/save', () => refusal('/taiZhang/save', reason))
  expect(await store({ ...post('/taiZhang/save'), success: '1' })).toBe(true)
  expect(await store({ ...post('/taiZhang/save'), refused: '保存失败！' })).toBe(false)
  expect(toasts()).toEqual([`保存失败！\n${reason}`])
})

test.each([
  [{ resultInfo: 'error' }, 'error'],
  [{ status: '9', flag: reason }, reason],
  [{ status: '9', flag: '暂无数据' }, undefined],
  [{ status: '9', flag: '查询成功' }, undefined],
  [{ status: '9' }, undefined],
  [{ t: { remarks: '绝缘子安装错误' }, remarks: '错误' }, undefined],
  ['/upload/failures/1.jpg', undefined],
  [null, undefined],
])('%j, which is only read, refuses in the words %j', (said, words) =>
  expect(refusedInWords(said, { url: '/xunjian/list' })).toBe(words),
)
