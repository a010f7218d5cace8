import { beforeEach, expect, test } from 'vitest'
import { no, yes } from '../../../../demo/answers'
import {
  answer,
  asked,
  askedAll,
  opened,
  question,
  shownScreen,
  signIn,
  silence,
  tapQuestion,
  toasts,
} from '../../../../test/client'
import { tapButton } from '../../../../test/lists'
import { olvuDetectionRroblemListCtrl } from './problemList'

const listed = 'POST /olvuDetectionRroblem/listForOlvuDetectionRroblem'
const open = () => opened(olvuDetectionRroblemListCtrl)
beforeEach(() => void signIn('sunhao'))

test.each([
  ['ZXJC', 'Zxjc', yes({ qtImgUrl: 'q', jjImgUrl: 'j', ddxImgUrl: '' }), { imgUrls: 'j|q' }],
  ['DTJC', 'Dtjc', yes({}), { imgUrls: '' }],
  ['CJGC', 'Cjgc', no('没有了'), { imgUrls: '' }],
  ['LZJC', 'Lzjc', yes({ imgUrl: 'a' }), { imgUrls: 'a' }],
  ['JCJLMJKWJC', 'Kwjc', yes({ imgUrl: 'a' }), {}],
  ['HWJC', 'Lzjc', yes({ imgUrl: 'a' }), {}],
])('the defect of a problem of %s', async (xmCode, family, record, photos) => {
  answer(`POST /olvuDetection${family}/form`, ({ id }) => (id === 'd' ? record : no('')))
  const problem = { id: 'p', xmCode, detectionId: 'd', towerId: 't', lineName: 'L1', towerNo: '#12#' }
  await tapButton((await open()).actions(problem), '生成缺陷')
  expect(shownScreen()).toStrictEqual({
    name: 'defectsReportYJ',
    params: { item: null, qxItem: { id: 't', towerName: 'L1#12', problemId: 'p', ...photos } },
  })
})

test('an ignored problem moves to its tab; without an answer nothing is loaded', async () => {
  const screen = await open()
  const [first, second] = screen.rows
  void tapButton(screen.actions(first), '忽略')
  await tapQuestion('确定')
  expect(question()?.text).toBe('忽略成功')
  expect(screen.rows[0].id).toEqual(second.id)

  answer('GET /olvuDetectionRroblem/hlProblem', silence)
  void tapButton(screen.actions(second), '忽略')
  await tapQuestion('确定')
  expect(toasts()).toEqual(['忽略失败，请检查网络后重试'])
  // as it opened, before each decision, and after the first
  expect(askedAll(listed).length).toBe(4)

  await screen.show('03')
  expect(screen.rows[0].id).toEqual(first.id)
  expect(screen.actions(first)).toEqual([])
})

test('an emptied condition stays in force', async () => {
  const { filter } = await open()
  Object.assign(filter!.form, { jcxmName: '零值', towerNo: '1#' })
  await filter!.search()
  filter!.form.jcxmName = ''
  await filter!.search()
  expect(asked(listed)).toMatchObject({ state: '01', jcxmName: encodeURI('零值'), towerNo: '1%23' })
})

test('a problem shows its record before it is decided on', async () => {
  const screen = await open()
  await tapButton(screen.actions({ id: 'p', xmCode: 'LZJC', detectionId: 'd' }), '查看记录')
  expect(shownScreen()?.params.entry).toEqual({ id: 'd', show: '1' })
})
