import { beforeEach, expect, test } from 'vitest'
import { resumes } from '@/core/screens'
import { closeChoices, tapChoice } from '../../../../../test/choices'
import { answer, asked, askedAll, client, openScreen, settled, signIn, silence } from '../../../../../test/client'
import { videoInfoCtrl } from './videoInfo'

beforeEach(() => void signIn('sunhao'))
const list = 'GET /video/findVideoList'
async function open() {
  const { ctrl, leave } = openScreen(videoInfoCtrl)
  await settled()
  async function choose(menu: number, ...texts: string[]) {
    await settled(ctrl.menus()[menu].open())
    for (const text of texts) await tapChoice(text)
  }
  return { ...ctrl, leave, choose }
}

test('the player gets stream, server and login of the camera, also when the server was not known at first', async () => {
  answer('GET /getAppSetting', silence)
  const { screen } = await open()
  answer('GET /getAppSetting', () => ({ t: { value: 'video:9000' } }))
  const [camera] = screen.rows
  await screen.open(camera)
  const text = `rtmp://video.demo:11935/live/${camera.cameraNo},video:9000,${camera.uid},${camera.cameraNo}`
  expect(client.native).toEqual([['StreamPlayer', 'play', [text, { streaming: false }]]])
  expect(asked('GET /video/openCamera')).toEqual({ url: 'video:9000', uid: camera.uid, cameraNo: camera.cameraNo })
})

test('the logins are given back however the screen ends, also those that come too late for it', async () => {
  answer(list, () => ({ status: 1, t: { basCVideos: [], map: { b: 2, 10: 'x', 9: 'y' } } }))
  const { leave } = await open()
  leave()
  await settled(openScreen(videoInfoCtrl).leave())
  const map = '9_y,10_x,b_2,'
  expect(askedAll('GET /video/logout').map(({ params }) => params.map)).toEqual([map, '', map])
})

test('a renewal ends the logins whose place it takes', async () => {
  let map: object = { a: 1, b: 1 }
  answer(list, () => ({ status: 1, t: { basCVideos: [], map } }))
  const { leave } = await open()
  map = { a: 1, b: 2 }
  await settled(resumes.tell(20 * 60_000))
  leave()
  await settled()
  expect(askedAll('GET /video/logout').map(({ params }) => params.map)).toEqual(['b_1,', 'a_1,b_2,'])
})

test('a line narrows what is there, a tower, a type and a vendor ask the server', async () => {
  const { screen, choose } = await open()
  await choose(0, '110kV东山线')
  expect(askedAll(list)).toHaveLength(1)
  expect(screen.rows).toHaveLength(3)
  await tapChoice('110kV东山线021号杆塔')
  await choose(1, '枪机')
  await choose(2, '泉城视讯')
  const chosen = { towerId: 'l-ds-021', riskId: 'vt-2', companiesId: 'vc-1' }
  expect(asked(list)).toEqual({ currentPage: '1', pageNum: '600', ...chosen })
  const before = askedAll(list).length
  await choose(2, '泉城视讯')
  expect(askedAll(list)).toHaveLength(before)
  await choose(2, '全部')
  expect(asked(list)).not.toHaveProperty('companiesId')
  // the tower goes with its line
  await choose(0, '220kV泉东线')
  await closeChoices()
  expect(asked(list)).not.toHaveProperty('towerId')
  expect(new Set(screen.rows.map(({ lineId }) => lineId))).toEqual(new Set(['l-qd']))
})

test('a further page takes the place of the one before; a search that finds nothing takes nothing away', async () => {
  const page = (name: string, count: number) =>
    Array.from({ length: count }, (_, at) => ({ id: `${name}${at}`, name: `${name}${at}` }))
  const pages = ({ currentPage }: Record<string, string | undefined>) => ({
    status: '1',
    t: { basCVideos: { 1: page('a', 600), 2: page('b', 600) }[currentPage!] ?? [] },
  })
  answer(list, pages)
  const { screen } = await open()
  answer(list, silence)
  await expect(screen.list.loadMore()).rejects.toThrow()
  expect(screen.rows).toHaveLength(600)
  answer(list, pages)
  screen.text = 'a1'
  expect(screen.rows).toHaveLength(111)
  // the end of the few that were found is in sight at once
  await screen.list.loadMore()
  expect(screen.rows).toHaveLength(111)
  expect(askedAll(list)).toHaveLength(2)
  screen.text = 'x'
  await screen.list.loadMore()
  screen.text = ''
  expect(screen.rows).toHaveLength(600)
  expect(askedAll(list)).toHaveLength(2)
  await screen.list.loadMore()
  expect(screen.rows).toHaveLength(600)
  expect(screen.rows[0].name).toBe('b0')
  screen.text = 'b'
  await screen.list.loadMore()
  expect(asked(list)).toMatchObject({ currentPage: '3', name: 'b' })
  // it brought nothing
  expect(screen.rows).toHaveLength(600)
  expect(screen.list.more).toBe(false)
  await screen.pull()
  expect(screen.text).toBe('')
  expect(asked(list)!.name).toBeUndefined()
})

test('a line whose cameras stand on the next page is found there; a pull that brings nothing empties the list', async () => {
  const page = (lineId: string, count: number) =>
    Array.from({ length: count }, (_, at) => ({ id: `${lineId}${at}`, name: lineId, lineId }))
  const pages: Record<string, object[]> = { 1: page('l-ds', 600), 2: page('l-qd', 2) }
  answer(list, ({ currentPage }) => ({ status: '1', t: { basCVideos: pages[currentPage!] } }))
  const { screen, choose } = await open()
  await choose(0, '220kV泉东线')
  await closeChoices()
  expect(screen.rows).toEqual([])
  await screen.list.loadMore()
  expect(screen.rows).toHaveLength(2)
  pages[1] = []
  await screen.pull()
  expect(screen.list.rows).toEqual([])
})
