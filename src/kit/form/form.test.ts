import { describe, expect, test, vi } from 'vitest'
import { reactive } from 'vue'
import { tapChoice } from '../../../test/choices'
import { answer, askedAll, openScreen, question, settled, signIn, silence, tapQuestion } from '../../../test/client'
import { context, forgetUser } from '@/core/context'
import { feedback } from '@/core/feedback'
import { back, goto, leave, resumes, stack } from '@/core/screens'
import { firstFailure, passes } from './checks'
import { dictionaries, dictItems } from './dictionaries'
import { enter, type Field, fill, gaps, remarkOn, shownText, tapItem, withComputed, writeOut } from './fields'
import { cleanNumber, stepped } from './numbers'
import { addRow, removeRow, repeated } from './repeated'
import { timesGoOn } from './timesGoOn'
import { guardUnsaved } from './unsaved'

const items = ['甲', '乙', '丙'].map((label, at) => ({ label, value: String(at) }))

test.each([
  ['12..3.45678', { decimals: 4 }, '12.3456'],
  ['1.2.3', {}, '1.23'],
  ['-22,8km', {}, '228'],
  ['7.', { decimals: 4 }, '7.'],
  ['7.5', { decimals: 0 }, '7'],
  ['-1234.567', { whole: 3, decimals: 2, minus: true }, '-123.56'],
])('%s is cleaned with %o to %s', (typed, digits, kept) => expect(cleanNumber(digits)(typed)).toBe(kept))

test.each([
  ['2.45', '.45', '3.45'],
  ['-105.2', '-05.2', '-205.2'],
  ['0.5', '.5', '.5'],
])('the first digit of %s can be corrected, by way of %s', (...typed) => {
  const record = { length: '' }
  const field: Field<typeof record> = {
    key: 'length',
    label: '长度',
    type: 'number',
    clean: text => cleanNumber({ minus: true })(text.replace(/^(-?)(0(?!\.)|\.)/, '$1')),
  }
  for (const text of typed) {
    enter(field, record, text)
    expect(record.length).toBe(text)
  }
  writeOut(record, ['length'])
  expect(record.length).toBe(typed[2].replace(/^\./, '0.'))
})

test('a number that is only limited may begin with a 0', () => {
  const record = { temperature: '0' }
  const clean = (text: string) => (Number(text) > 100 ? '100' : text)
  const field: Field<typeof record> = { key: 'temperature', label: '环境温度', type: 'number', clean }
  enter(field, record, '05')
  writeOut(record, ['temperature'])
  expect(record.temperature).toBe('5')
})

test.each([
  ['0.0312', '0.04312', '0.0312'],
  ['0.0312', '0.03124', '0.0312'],
  ['0.031', '0.0431', '0.0431'],
  ['0.0312', '0.03x12', '0.0312'],
  ['0.0312', '12.34567', '12.3456'],
])('of the full number %s no other digit goes than the typed one: %s', (before, typed, left) => {
  const record = { density: before }
  const field: Field<typeof record> = {
    key: 'density',
    label: '灰密',
    type: 'number',
    clean: cleanNumber({ decimals: 4 }),
  }
  enter(field, record, typed)
  expect(record.density).toBe(left)
})

test.each([
  ['1.1', 1, '1.15'],
  ['0.03', -1, '0.00'],
  ['1.8', 1, '1.80'],
  ['', 1, '0.05'],
] as const)('%s stepped by %i is %s', (text, direction, next) =>
  expect(stepped(text, { by: 0.05, min: 0, max: 1.8 }, direction)).toBe(next),
)

describe('dictionaries', () => {
  const asks = () => askedAll('GET /user/getDictByType').length
  test.each([
    ['a logout', () => (forgetUser(), signIn('sunhao'))],
    ['a change of deployment', () => (context.serverUrl = context.serverUrl.replace('//', '//other.'))],
  ])('one is asked for once, and again after %s', async (_, happens) => {
    signIn()
    await Promise.all([dictItems('VOLTAGE_GRADE'), dictItems('VOLTAGE_GRADE')])
    expect(asks()).toBe(1)
    happens()
    await dictItems('VOLTAGE_GRADE')
    expect(asks()).toBe(2)
  })
  test('a failure is not kept, and two sources do not share a name', async () => {
    signIn()
    answer('GET /user/getDictByType', silence)
    await expect(dictItems('PHASE')).rejects.toThrow()
    answer('GET /user/getDictByType', () => ({ status: '0', t: items }))
    expect(await dictItems('PHASE')).toEqual(items)
    expect(await dictionaries(async () => items.slice(2))('PHASE')()).toEqual([items[2]])
  })
})

test('another choice empties what hangs on it and brings what comes with it; the same one empties nothing', async () => {
  const form = { kind: '0', kindName: '甲', part: 'x', unit: '' }
  const field: Field<typeof form> = {
    key: 'kind',
    label: '种类',
    labelKey: 'kindName',
    empties: ['part', 'unit'],
    offers: async () => [items[0], { ...items[1], also: { unit: 'm' } }],
  }
  async function choose(label: string) {
    await settled(fill(field, form))
    await tapChoice(label)
    return form
  }
  expect(await choose('甲')).toMatchObject({ part: 'x' })
  expect(await choose('乙')).toEqual({ kind: '1', kindName: '乙', part: '', unit: 'm' })
})

test.each([
  ['ticks', '0,2', '甲、丙'],
  ['radio', '0', '甲'],
] as const)('a row of %s stores %s and shows %s', (type, stored, shown) => {
  const form = { value: '' }
  const field: Field<typeof form> = { key: 'value', label: '', type, items }
  const [first, second, third] = items
  for (const tapped of [third, second, second, first]) tapItem(field, form, tapped, items)
  expect(form.value).toBe(stored)
  expect(shownText(field, form)).toBe(shown)
})

describe('a measurement', () => {
  interface Reading {
    d?: string
    f?: string
    m?: string
    length?: string
    double?: string
    celsius?: string
    spans?: { name?: string }[]
  }
  const fields: Field<Reading>[] = [
    { key: 'd', label: '角度', angle: ['f', 'm'], required: true, clean: cleanNumber({ whole: 2 }) },
    {
      key: 'length',
      label: '长度',
      required: ({ d }) => d !== '0',
      fault: ({ length }) => (Number(length) > 900 ? '长度应小于900米！' : undefined),
      caution: ({ length }) => (Number(length) > 500 ? '长度少见，请核对' : undefined),
    },
    { key: 'double', label: '两倍', computed: ({ length }) => length && String(2 * Number(length)) },
    repeated<Reading>({
      key: 'spans',
      label: '档',
      required: true,
      fields: [{ key: 'name', label: '档名', required: true }],
      fresh: () => ({}),
    }),
    { key: 'celsius', label: '温度', signed: true },
  ]
  const angle = { d: '1', f: '0', m: '0' }

  test.each([
    [{ d: '1', f: '2' }, '请输入角度！'],
    [{ ...angle, length: ' ' }, '请输入长度！'],
    [{ ...angle, d: '0', spans: [] }, '请添加档！'],
    [{ ...angle, length: '3', spans: [{ name: 'a' }, {}] }, '请输入档名！'],
    [{ ...angle, length: '901' }, '长度应小于900米！'],
    [{ ...angle, length: '501', spans: [{ name: 'a' }] }, undefined],
    [{ ...angle, length: '3', spans: [{ name: 'a' }], celsius: '-' }, '请输入温度！'],
  ])('%o lacks %s', (reading, gap) => expect(firstFailure(gaps(fields, reading))).toBe(gap))

  test.each([
    [{ d: '8', f: '59.5', m: '0' }, undefined],
    [{ d: '8', f: '75', m: '0' }, '分、秒应小于60，请核对'],
  ])('of the angle %o is said: %s', (reading, remark) => expect(remarkOn(fields[0], reading)).toBe(remark))

  test.each([
    ['toast', () => feedback.toasts],
    ['notice', () => feedback.overlays],
    ['alert', () => feedback.questions],
  ] as const)('the first failure of an order of its own is told as a %s', (told, shown) => {
    expect(passes([[false, '没事'], ...gaps(fields, {}, ['length', 'd'])], told)).toBe(false)
    expect(shown()).toMatchObject([{ text: '请输入长度！' }])
  })

  test('what is sent follows the last reading, and every part of an angle is cleaned', () => {
    const reading: Reading = { length: '1', double: '2' }
    enter(fields[1], reading, '4')
    enter(fields[0], reading, '4x56', 'm')
    expect(withComputed(fields, reading)).toEqual({ length: '4', double: '8', m: '45' })
  })

  test('rows are added apart from each other, and the one asked about goes', async () => {
    const reading = reactive<Reading>({})
    for (const name of 'ab') {
      addRow(fields[3], reading)
      reading.spans!.at(-1)!.name = name
    }
    for (const button of ['取消', '确定']) {
      void removeRow(fields[3], reading, reading.spans![0])
      await tapQuestion(button)
    }
    expect(reading.spans).toEqual([{ name: 'b' }])
  })
})

describe('leaving a form', () => {
  function openForm() {
    signIn()
    goto('signList')
    goto('sign', { whose: 'user' })
    const form = reactive<{ name?: string; height?: string | number }>({})
    const state = reactive({ ready: false })
    const { saved } = openScreen(() => guardUnsaved(() => form, state), stack[1].life).ctrl
    form.height = 12
    state.ready = true
    return { form, saved }
  }
  test('asks only about what the user has changed since it was loaded or saved', async () => {
    const { form, saved } = openForm()
    const go = vi.fn()
    Object.assign(form, { name: '', height: '12' })
    await leave(go)
    form.name = '甲'
    saved()
    await leave(go)
    expect(go).toHaveBeenCalledTimes(2)
  })
  test.each([
    ['继续填写', 2],
    ['离开', 1],
  ])('"%s" leaves %i screens', async (button, left) => {
    openForm().form.name = '甲'
    void leave()
    await tapQuestion(button)
    expect(stack).toHaveLength(left)
  })
  test('a form that ends itself after its save is not asked', () => {
    openForm().form.name = '甲'
    back()
    expect(stack).toHaveLength(1)
    expect(question()).toBeUndefined()
  })
})

test.each([
  ['nothing entered', {}, false],
  ['a remark', { remarks: '树障' }, true],
  ['another day', { day: '2026-12-20' }, true],
])(
  'a form left open overnight goes on to today, and is not left without a question after %s',
  (_case, entered, asks) => {
    vi.setSystemTime(new Date(2026, 11, 28, 20))
    const { ctrl } = openScreen(() => {
      const form = reactive({ day: '2026-12-28', remarks: '' })
      timesGoOn(() => form, ['day'])
      return { form, ...guardUnsaved(() => form) }
    })
    Object.assign(ctrl.form, entered)
    vi.setSystemTime(new Date(2026, 11, 29, 7))
    resumes.tell()
    expect(ctrl.isUnsaved()).toBe(asks)
    vi.useRealTimers()
  },
)
