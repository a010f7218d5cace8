import { expect, test } from 'vitest'
import {
  type BasicEngineering,
  findings,
  type Foundation,
  foundationCaveat,
  foundationChecks,
  foundationParts,
  judgeFoundation,
  storedParts,
} from './foundation'

const basicEngineering: BasicEngineering = {
  columnSectiona: 500,
  columnSectiona2: '500',
  anchorHeighta: '100',
  anchorHeightb: '123.3',
  anchorHeightc: 0,
  anchorSpacing: '1000',
  djlsjjs: 300,
}

test.each<[Foundation, string | undefined, object?]>([
  [{ smallOpenaRel: '998' }, '1'],
  [{ smallOpenaRel: '998.5' }, '0', { smallOpenFlag: '0', smallOpenType: 'A腿', smallOpen2Flag: '1' }],
  [{ smallOpenaRel: '1000' }, '0'],
  [{ smallOpenbRel: '1005', smallOpencRel: '990', smallOpendRel: '1005' }, '0', { smallOpenType: 'B腿,D腿' }],
  [{ smallOpenaRel2: '299.4' }, '1'],
  [{ smallOpencRel2: '299.41' }, '0', { smallOpen2Flag: '0', smallOpen2Type: 'C腿' }],
  [{ smallOpenaRel: '1005', basicEngineering: {} }, undefined, { smallOpenFlag: '1', smallOpenType: '' }],
  [{ columnSectionaRel: '495', columnSectionaRel2: '500' }, '1'],
  [{ columnSectionaRel: '494.9', columnSectionaRel2: '500' }, '0', { columnSectionType: 'A腿' }],
  [{ columnSectionaRel: '520', columnSectionaRel2: '494.9' }, '0'],
  [{ columnSectionaRel: '520', columnSectionaRel2: '520' }, '1'],
  [{ columnSectionaRel: '400' }, undefined, { columnSectionFlag: '1' }],
  [{ anchorHeightaRel: '105' }, '1'],
  [{ anchorHeightaRel: '105.1' }, '0', { anchorHeightFlag: '0', anchorHeightType: 'A腿' }],
  [{ anchorHeightaRel: '80' }, '1'],
  [{ anchorHeightbRel: '128.3' }, '1'],
  [{ anchorHeightcRel: '100' }, undefined],
  [{ centerOffseta: '10', centerOffsetb: '' }, '1'],
  [{ centerOffseta: '0', basicEngineering: undefined }, '1'],
  [{ centerOffsetd: ' 10.01 ' }, '0', { centerOffsetFlag: '0', centerOffsetType: 'D腿' }],
  [{ centerOffseta: 'abc' }, undefined, { centerOffsetFlag: '1' }],
])('a foundation with %j is %s', (measured, code, found = {}) => {
  const record = { basicEngineering, ...measured }
  expect(judgeFoundation(record)?.code).toBe(code)
  expect(findings(record)).toMatchObject(found)
})

test('an item that is far off its design is named before the save', () => {
  const others = { centerOffsetb: '1', centerOffsetc: '1', centerOffsetd: '0' }
  const sizes = { columnSectionaRel: '500', columnSectionaRel2: '5200', anchorHeightaRel: '10' }
  expect(foundationCaveat({ basicEngineering, ...sizes, ...others })).toBe(
    '立柱断面尺寸、地脚螺栓外露高度数值少见，请核对单位和小数点。',
  )
})

test('legs that nobody has measured are named before the save', () => {
  expect(foundationCaveat({ basicEngineering, anchorHeightaRel: '100' })).toBe('B腿、C腿、D腿未测。')
})

test.each<[string, Foundation]>([
  ['was measured one way only', { columnSectionaRel: '400' }],
  [
    'has one design size only',
    { columnSectionaRel: '400', columnSectionaRel2: '500', basicEngineering: { columnSectiona: 500 } },
  ],
])('a leg with a thin column that %s fails nothing, and is named before the save', (_, column) => {
  const others = { columnSectionbRel: '500', columnSectionbRel2: '500', centerOffsetc: '1', centerOffsetd: '1' }
  const record = { basicEngineering, ...others, ...column }
  expect(judgeFoundation(record)?.text).toBe('合格')
  expect(foundationCaveat(record)).toBe('A腿立柱断面偏小，但缺另一尺寸或其设计值，未判定。')
})

test.each([
  [{}, '该杆塔没有设计值，请填写螺栓中心对立柱中心偏移！'],
  [basicEngineering, '请至少输入一项可判定的实测值！'],
])('with the design %j the value that is missing is named', (design, text) => {
  const record = { basicEngineering: design, anchorHeightcRel: '100' }
  expect(foundationChecks(record).find(([fails]) => fails)?.[1]).toBe(text)
})

test('of two sizes of a leg, the one that is off is marked', () => {
  const record = { basicEngineering, columnSectionaRel: '400', columnSectionaRel2: '500' }
  const marked = foundationParts(record)[0].fields.filter(field => field.warns?.(record))
  expect(marked.map(({ label }) => label)).toEqual(['A腿 尺寸1', '判定'])
})

test.each([
  ['all of a leg that had failed', undefined, ['B腿 尺寸1mm', 'B腿 尺寸2mm', '不合格']],
  [
    'the value that is off its design',
    { columnSectionb: 800, columnSectionb2: 800 },
    ['B腿 尺寸1mm（设计 800）', '不合格'],
  ],
])('a stored record marks %s', (_what, basicEngineering, texts) => {
  const readings = { columnSectionaRel: '700', columnSectionbRel: '786', columnSectionbRel2: '799' }
  const record: Foundation = { ...readings, columnSectionType: 'B腿', basicEngineering }
  const marked = storedParts(record).flatMap(part =>
    part.fields.filter(field => field.warns?.(record) && field.when?.(record) !== false),
  )
  expect(marked.map(({ label, unit }) => label + (unit ?? ''))).toEqual(texts)
})
