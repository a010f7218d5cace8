/*
 * Tests how nearby towers are fetched, described and passed on to a report. A signed-in user and
 * the `provincial` flag decide which server is asked and where a tower's line name is read, so the
 * first test changes the flag between requests. The problem texts are checked through
 * `nearbyTowers` rather than on hand-made rows, because the shortened description is added only as
 * an answer arrives.
 */
import { expect, test } from 'vitest'
import { context } from '@/core/context'
import { answer, asked, client, shownScreen, signIn, tapSheet } from '../../../test/client'
import type { Page } from '@/kit/list/pagedList'
import { canReport, gotoDefectReport, lineOf, nearbyTowers, type NearbyTower, nearTitle, problemsOf } from './nearby'

const at = { lontitude: '117.05', latitude: '36.66' }
/**
 * Nested as the main server sends it. Beside a plain `lineName` it shows which of the two `lineOf`
 * prefers.
 */
const line = { basCSection: { basCLine: { xlid: 'l-1', lineName: '泉东线' } } }

const withProblems = async () => ((await nearbyTowers(at, { problems: true })) as Page<NearbyTower>).rows

test('a province asks its cloud for the problems, and nobody else does', async () => {
  signIn()
  answer('GET /base/app/chooseTowerForIndexTwo', () => ({ status: '0', t: [{ id: '1', lineName: '云上线', ...line }] }))
  context.provincial = '1'
  const [tower] = await withProblems()
  expect(lineOf(tower).lineName).toBe('云上线')
  expect(asked('GET /base/app/chooseTowerForIndexTwo')).toEqual({
    opuserid: 'u-liwei',
    longitudeBaidu: '117.05',
    latitudeBaidu: '36.66',
  })
  // The flag is still "1" here, yet a lookup with neither problems nor home goes to the main
  // server.
  await nearbyTowers(at)
  context.provincial = '0'
  await nearbyTowers(at, { problems: true, home: true })
  // The first request, to the cloud, was checked above and is cut off here.
  expect(client.requests.map(one => one.key).slice(1)).toEqual([
    'GET /xunshi/chooseTowerForIndex',
    'GET /xunshi/chooseTowerForIndexTwo',
  ])
  expect(asked('GET /xunshi/chooseTowerForIndexTwo')?.indexFlag).toBe('1')
})

// Level 2 picks the third name of the list, 严重缺陷. Level 4 lies past its end and a missing level is
// not a number, so both become 其他缺陷. In the last case the place is removed before the cut, so all
// 18 characters left are description.
test.each([
  ['the line and number go', { defectContent: '泉东线012绝缘子破损', defectLevels: 2 }, '严重缺陷 warn', '绝缘子破损'],
  [
    'a text without them stays whole',
    { defectContent: '绝缘子串第三片破损', defectLevels: 4 },
    '其他缺陷 undefined',
    '绝缘子串第三片破损',
  ],
  ['nothing was written', {}, '其他缺陷 undefined', '暂无描述'],
  [
    'long texts are cut',
    { defectContent: `泉东线012${'长'.repeat(30)}`, defectLevels: 1 },
    '一般缺陷 mild',
    '长'.repeat(18),
  ],
])('a defect on its card: %s', async (_, record, grade, text) => {
  signIn()
  const defect = { id: 'd', lineName: '泉东线', towerNo: '012', ...record }
  const t = [{ id: '1', defectCount: '1', hiddenDangerCount: 0, bemrDefectRecordList: [defect] }]
  answer('GET /xunshi/chooseTowerForIndexTwo', () => ({ status: '0', t }))
  const [tower] = await withProblems()
  expect(problemsOf(tower).map(one => [`${one.grade?.text} ${one.grade?.tone}`, one.text])).toEqual([[grade, text]])
  // the count decides, not the list
  expect(problemsOf({ ...tower, defectCount: 0 })).toEqual([])
})

test('a report takes the tower with its line, as found on foot', async () => {
  const tower = { id: '1', towerNo: '012', ...line } as NearbyTower
  // Left pending until the sheet is tapped. 隐患 is the second button, index 1, which leads to the
  // hazard report.
  void gotoDefectReport(tower)
  await tapSheet('隐患')
  expect(shownScreen()).toMatchObject({
    name: 'dangerReport',
    params: { item: { id: '1', lineId: 'l-1', lineName: '泉东线', foundWay: '2' } },
  })
})

test('a channel nearby has its name, and cannot be reported on as if it were a tower', () => {
  const near = (row: object) => ({ id: '1', distance: '20米', ...row }) as NearbyTower
  const named = [
    near({ towerNo: '012', towerName: '泉东线012号杆塔', ...line }),
    near({ objType: 2, towerName: '泉东线001-010通道' }),
  ]
  expect(named.map(nearTitle)).toEqual(['泉东线#012', '泉东线001-010通道'])
  // `objType` is the number 2 here but is compared as text, so "2" would count as a channel too. A
  // row without it counts as a tower.
  expect(named.map(canReport)).toEqual([true, false])
})
