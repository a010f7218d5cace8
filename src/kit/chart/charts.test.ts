/*
 * Checks what `axisChart` and `pieChart` hand to the chart library, without drawing anything: each
 * test builds a drawing from small data and compares its option, height or pages. Texts that arise
 * while drawing come from formatter functions, so `written` runs these and turns the whole option
 * into one string to search. The cases cover missing and unreadable figures, rates, labels, long
 * names, paging and totals of 0.
 */
import { expect, test } from 'vitest'
import { axisChart, type Drawing, pieChart } from './charts'

/** All that a drawing would write: its figures, and what its formatters make of them. */
function written({ option }: Drawing, names: string[]) {
  // The replacer sees each value before JSON turns NaN into null and drops functions, so both can
  // still be caught here.
  return JSON.stringify(option, (key, value) => {
    if (Number.isNaN(value)) return 'NaN'
    if (key !== 'formatter' || typeof value !== 'function') return value
    // The texts stand in for the function in the JSON, one for each name, in order.
    return names.map((name, dataIndex) => value(name, dataIndex))
  })
}

test('figures come as texts, are missing or are rubbish: none is drawn as NaN', () => {
  const names = ['一班', '二班', '三班']
  const drawing = axisChart({
    names,
    series: [
      { name: '完成', data: ['85.50%', null, 'x'] },
      { name: '完成率', data: [0], rate: '完成/全部' },
    ],
  })
  // '85.50%' is read as 85.5, while null and 'x' hold no number and become null.
  expect(drawing.option.series).toMatchObject([{ data: [85.5, null, null] }, { data: [0, null, null] }])
  // A rate of 0 is a figure and is written; the two names without a rate stay alone, with no line
  // break after them.
  expect(written(drawing, names)).toContain(JSON.stringify(['一班\n0%', '二班', '三班']))
})

test('rates that stand as they came get neither a sign nor the scale of percentages', () => {
  const series = [
    { name: '人数', data: [40] },
    { name: '在线率', data: ['0.87'], rate: '在线/总人数', asCame: true },
  ]
  const drawing = axisChart({ names: ['一班'], series })
  expect(written(drawing, ['一班'])).toContain(JSON.stringify(['一班\n0.87']))
  // The first axis belongs to the counts, the second to the rates.
  const [, axis] = drawing.option.xAxis as object[]
  expect(axis).toMatchObject({ axisLabel: { formatter: '{value}' } })
  expect(axis).not.toHaveProperty('max')
})

test.each([
  ['lines', { shape: 'line' }, {}],
  ['a stack', {}, { stacked: true }],
] as const)('in %s the figures of a name are written, also where the last series has none', (_case, look, chart) => {
  const names = ['一班', '二班', '三班']
  const series = [
    { name: '今年', data: [3, null, 4], ...look },
    { name: '去年', data: [null, null, 5], ...look },
  ]
  type Drawn = { data: unknown[]; label: { show: boolean; formatter: (point: { dataIndex: number }) => string } }
  const drawn = axisChart({ names, series, ...chart }).option.series as Drawn[]
  // Mimics what a user sees at one name: a series without a figure there has no point to carry a
  // label.
  const textsAt = (dataIndex: number) =>
    drawn
      .filter(({ data, label }) => label.show && data[dataIndex] !== null)
      .map(({ label }) => label.formatter({ dataIndex }))
  // Exactly one label may speak for a name, with the figures of both series in it: 3 and nothing
  // give '3 / -'. Empty texts are dropped.
  expect(names.map((_, at) => textsAt(at).filter(Boolean))).toEqual([['3 / -'], [], ['4 / 5']])
})

test.each([
  [['12月'], 'bar'],
  [['11月', '12月'], 'line'],
])('over %s figures stand as a %s: equal ones of a single month do not hide one another', (names, type) => {
  // Both cases ask for lines; with one month the shape gives way to bars.
  const series = ['一般', '严重'].map(name => ({ name, data: [7, 7], shape: 'line' as const }))
  expect(axisChart({ names, time: true, series }).option.series).toMatchObject([{ type }, { type }])
})

test('forty long names each have a row that holds them', () => {
  const names = Array.from({ length: 40 }, (_, at) => `岱东省电力公司输电运维第${at}班组`)
  expect(axisChart({ names, series: [{ name: '到达率', data: [] }] }).height).toBeGreaterThan(40 * 3 * 17)
})

test('an endless name among fifty leaves the chart as high as a phone can draw it', () => {
  const names = ['线'.repeat(500), ...Array.from({ length: 49 }, (_, at) => `${at}班`)]
  // no canvas is drawn that is higher than 65535 pixels, of which a phone has three for each
  expect(3 * axisChart({ names, series: [{ name: '到达率', data: [] }] }).height!).toBeLessThan(65_535)
})

test('of 120 names fifty are drawn at a time, each under its own name', () => {
  const names = Array.from({ length: 120 }, (_, at) => `${at}班`)
  // The names serve as data too: '100班' is read as 100, so each figure equals its index.
  const { pages, height } = axisChart({ names, series: [{ name: '到达率', data: names }] })
  const last = pages!.draw(2)
  expect(pages).toMatchObject({ count: 3 })
  expect(last.option).toMatchObject({ yAxis: { min: 100, max: 119 } })
  // The names passed in are blank, so the texts must be found by index, counted from the start of
  // the page: 0 gives '100班'.
  expect(written(last, ['', ''])).toContain('["100班","101班"]')
  // Figures keep their place in the full list, and those before the page are blanked: index 99 is
  // null, index 100 holds 100.
  expect((last.option.series as { data: number[] }[])[0].data.slice(99, 102)).toEqual([null, 100, 101])
  expect(height).toBeLessThan(4000)
})

test('no rows and a total of 0 are said, not drawn as equal shares', () => {
  const slices = [{ name: '完成', value: '0' }]
  expect(axisChart({ names: undefined, series: [] }).empty).toBe(true)
  expect(pieChart({ name: '任务', slices }).empty).toBe(true)
  // The text in the middle makes this drawing count as not empty, so its legend is written, where
  // 0 / 0 would give NaN.
  expect(written(pieChart({ name: '任务', slices, middle: '0%' }), ['完成'])).not.toContain('NaN')
})
