/*
 * Checks the tone of sample results, where bad 不合格 contains good 合格.
 */
import { expect, test } from 'vitest'
import { resultTone } from './results'

test.each([
  ['good', ['合格', '正常', '安全', '继续运行', '无缺陷', '未见异常']],
  ['warn', ['一般缺陷', '异常', '可控', '继续运行、须跟踪检测']],
  ['bad', ['不合格', '不正常', '不安全', '危急缺陷', 'Ⅲ级缺陷', '退出运行']],
  [undefined, ['', 'HC3']],
])('%s results', (tone, results) => {
  // Comparing whole arrays lets a failure show which word strayed.
  expect(results.map(resultTone)).toEqual(results.map(() => tone))
})
