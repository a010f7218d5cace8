import { expect, test } from 'vitest'
import { intToChinese } from './numerals'

test.each(
  Object.entries({
    1: '一',
    10: '十',
    11: '十一',
    20: '二十',
    99: '九十九',
    100: '一百',
    101: '一百零一',
    110: '一百一十',
    1010: '一千零一十',
    10000: '一万',
    100000: '十万',
    100010: '十万零一十',
    100000001: '一亿零一',
  }),
)('%s is read %s', (number, read) => expect(intToChinese(Number(number))).toBe(read))
