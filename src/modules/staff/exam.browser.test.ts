import { expect, test } from 'vitest'
import { exams } from '../../../demo/staff/exam'
import { agree, demoWorld, fromMenu, login, openPhone, screenOf, shutter, tap } from '../../../test/e2e/browser'

test('a lineman practises, sits an exam against the clock with a photo for an answer, and looks at his paper', async () => {
  const page = await openPhone({ viewport: { width: 320, height: 568 } })
  await login(page, 'liwei')
  await fromMenu(page, '考试练习')
  await page.getByText('顺序练习').click()
  const practice = screenOf(page, 'examexercise')
  await tap(practice, 'B')
  await tap(practice, '下一题')
  await practice.getByText('正确答案：C').waitFor()
  await tap(practice, '下一题')
  await practice.getByText('第2/10题').waitFor()
  await tap(practice, '返回')

  await page.getByText('模拟考试').click()
  await tap(screenOf(page, 'examdetail'), '开始考试')
  const paper = screenOf(page, 'exampaper')
  await tap(paper, 'C')
  await tap(paper, '下一题')
  await tap(paper, 'C')
  await paper.getByText(/^59:\d\d$/).waitFor()

  // the client is started anew: the exam goes on where it was, and its time has run on
  await page.reload()
  await fromMenu(page, '安规考试')
  await screenOf(page, 'exam').getByText('模拟考试').click()
  await tap(screenOf(page, 'examdetail'), '继续考试')
  await paper.getByText('第2/10题').waitFor()
  expect(await paper.getByRole('button', { name: 'C', exact: true }).getAttribute('aria-pressed')).toBe('true')

  await tap(paper, '第10题')
  // the answer card, where he has tapped, stands far below the question
  expect(await paper.locator('.screen-body').evaluate(body => body.scrollTop)).toBe(0)
  await paper.getByPlaceholder('请输入答案').fill('见照片')
  await tap(paper, /照片1/)
  await shutter(page).click()
  await paper.getByAltText('照片').waitFor()
  await tap(paper, '交卷')
  await agree(page, '是否确定交卷')
  await page.getByText('试卷已提交').waitFor()
  const [exam] = exams(demoWorld())
  expect(exam).toMatchObject({ userId: 'u-liwei', score: 20 })
  expect(exam.paper.at(-1)).toMatchObject({ anwser: '见照片', pics: { 1: expect.any(String) } })

  await tap(screenOf(page, 'submit'), '考试列表')
  await tap(screenOf(page, 'exam'), '成绩')
  await screenOf(page, 'score').getByText('20分').click()
  const review = screenOf(page, 'paperdetail')
  await review.getByText('我的答案：见照片').waitFor()
  await review.getByAltText('照片').waitFor()
})
