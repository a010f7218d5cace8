import { expect, test } from 'vitest'
import { format } from './format'

test.each([
  ['yyyy-MM-dd hh:mm:ss', '2024-03-05 14:07:09'],
  ['yy/M/d h', '24/3/5 14'],
  ['yyyy-MM-dd HH:mm', '2024-03-05 HH:07'],
  ['q S', '1 45'],
  ['ddd d', '05 d'],
])('%s is written %s', (pattern, text) => expect(format(new Date(2024, 2, 5, 14, 7, 9, 45), pattern)).toBe(text))
