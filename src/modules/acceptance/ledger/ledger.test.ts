import { expect, test, vi } from 'vitest'
import { feedback } from '@/core/feedback'
import { files } from '@/plugins/files'
import {
  answer,
  asked,
  client,
  failure,
  opened,
  openScreen,
  settled,
  shownScreen,
  signIn,
} from '../../../../test/client'
import { tzgtlbCtrl, ytyzDangerRecordCtrl } from './lists'
import { factsOf, help, ytyzCtrl } from './ytyz'

test('a line leads to its towers, which come in tens until a page brings none', async () => {
  signIn()
  const lines = openScreen(ytyzDangerRecordCtrl).ctrl
  lines.text = '东山'
  await lines.restart()
  expect(asked('GET /basCTowerwh/findxjxlList')).toEqual({ lineName: encodeURI('东山'), currentPage: '1' })
  await lines.open(lines.rows[0])
  const towers = await opened(() => tzgtlbCtrl({ lineId: shownScreen()!.params.lineId }))
  while (towers.list.more) await towers.list.loadMore()
  expect(towers.rows.length).toBe(60)
  expect(towers.list.failed).toBe(false)
  expect(asked('GET /basCTowerwh/findgtList')).toEqual({ lineId: 'l-ds', ID: '', currentPage: '7' })
  await towers.open(towers.rows[11])
  expect(shownScreen()).toEqual({
    name: 'ytyz',
    params: { lineId: 'l-ds', towerId: 'l-ds-012', name: '110kV东山线 012' },
  })
})

test('each of the thirteen sections is filled, empty or failed by itself', async () => {
  signIn()
  answer('GET /basCTowerwh/finddx', () => ({}))
  answer('GET /basCTowerwh/finddxx', failure)
  answer('GET /basCTowerwh/findgl', () => ({ t: { model: 'OPGW' } }))
  const { groups } = await opened(() => ytyzCtrl({ lineId: 'l-ds', towerId: 'l-ds-003' }))
  expect(new Set(client.requests.map(({ key }) => key)).size).toBe(13)
  expect(groups.map(group => group.folded)).toEqual([false, true, true, true, true, true])
  expect(groups[3].sections.map(({ rows, state }) => ({ rows: rows.length, failed: state.failed }))).toEqual([
    { rows: 0, failed: false },
    { rows: 0, failed: true },
    { rows: 1, failed: false },
  ])
})

test('a row shows what it has under other names than expected too', () => {
  const row = { id: '1', towerId: 't', filePath: '/a.pdf', jcxs: '掏挖基础', office: {}, remarks: '无', hntbh: 'C30' }
  expect(factsOf(row)).toEqual([
    ['备注', '无'],
    ['jcxs', '掏挖基础'],
    ['hntbh', 'C30'],
  ])
})

test("a drawing is fetched once, and is not another tower's of the same name", async () => {
  signIn()
  const drawing = { filePath: '/file/铁塔总图.pdf', fileName: '图纸.pdf' }
  await help(drawing)
  await help({ ...drawing, filePath: '/file/基础施工图.pdf' })
  client.network = 'none'
  await help(drawing)
  const [first, other, again] = vi.mocked(files.open).mock.calls
  expect(again).toEqual(first)
  expect(first[1]).toBe('application/pdf')
  expect(other[0]).not.toBe(first[0])
  void help({ filePath: '/file/接地装置图.pdf' })
  await settled(help({ fileName: '图纸.pdf' }))
  expect(feedback.overlays.map(({ text }) => text)).toEqual(['无图纸文件', '下载失败'])
})
