import { beforeEach, expect, test } from 'vitest'
import { answer, opened, openScreen, shownScreen, signIn, silence } from '../../../../test/client'
import { yes } from '../../../../demo/answers'
import { myDetectionCtrl } from '../kpi/myDetection'
import { xunjianListCtrl } from '../kpi/xunjianList'
import { detectionTaskCtrl } from './detectionTask'

beforeEach(() => void signIn('liwei'))

test('two inspections of one tower are told apart by what is inspected', async () => {
  const task = { towerId: 't', towerName: '005号杆塔' }
  const tasks = ['k-cw', 'k-bs'].map(kpiId => ({ ...task, id: kpiId, kpiId, kpiCode: kpiId }))
  answer('GET /olvuXjKpiTask/getDetectionList', () => yes(tasks, '1'))
  const ctrl = await opened(myDetectionCtrl)
  expect(ctrl.rows.map(row => ctrl.look(row).title)).toEqual(['接点测温 · 005号杆塔', '标识牌检查 · 005号杆塔'])
})

test.each([
  ['GET /olvuXjKpiTask/getKpis', () => myDetectionCtrl()],
  ['POST /xunjian/findListByDictType', () => xunjianListCtrl({ item: 'JDCW' })],
])('a list is there before the words that only complete its rows: %s', async (words, open) => {
  answer(words, () => new Promise(() => {}))
  const ctrl = await opened<{ rows: object[] }>(open)
  expect(ctrl.rows.length).toBeGreaterThan(0)
})

test('an open task begins a record at its tower, and a finished one shows it', async () => {
  const ctrl = await opened(() => detectionTaskCtrl({ detectionTaskType: '1' }))
  const buttons = () => ctrl.actions(ctrl.rows.find(task => task.kpiId === 'LZJC')!)
  await buttons()[0].tap()
  expect(buttons().length).toBe(1)
  expect(shownScreen()?.params.entry).toEqual({ id: 'jc-LZJC-0', show: '1' })

  await ctrl.show('0')
  // without signal it opens too: what the user has entered there before would else be out of reach
  answer('GET /user/getDictByType', silence)
  await buttons()[0].tap()
  expect(shownScreen()?.params.entry).toEqual({
    show: '0',
    voltageGrade: '220',
    lineId: 'l-qd',
    lineName: '220kV泉东线',
    towerId: 'l-qd-003',
    towerNo: '003',
  })
})

test.each(['0', '1'] as const)('a task of the other list leads there, and a detection to its tab "%s"', async tab => {
  const ctrl = await opened(() => detectionTaskCtrl({ detectionTaskType: tab }))
  const inspection = { id: 'k', kpiId: 'kpi-1', towerId: 't' }
  expect(ctrl.actions(inspection)).toEqual([])
  await ctrl.open(inspection)
  expect(shownScreen()?.name).toBe('myDetection')
  const inspections = openScreen(myDetectionCtrl).ctrl
  await inspections.show(tab)
  await inspections.open(ctrl.rows[0])
  expect(inspections.look(ctrl.rows[0]).title).toMatch(/^接地电阻测量 · 220kV泉东线/)
  expect(shownScreen()).toMatchObject({ name: 'detectionTask', params: { detectionTaskType: tab } })
})
