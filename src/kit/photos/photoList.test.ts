import { beforeEach, expect, test, vi } from 'vitest'
import {
  answer,
  askedAll,
  client,
  localFile,
  openScreen,
  settled,
  signIn,
  tapQuestion,
  tapSheet,
} from '../../../test/client'
import { Reply } from '../../../demo/answers'
import { photoList, type PhotoOptions } from './photoList'

const upload = 'POST /image/upload'
const remove = vi.fn(async (_id: string) => {})
const open = (more: Partial<PhotoOptions> = {}) =>
  openScreen(() =>
    photoList({
      owner: () => 'r1',
      mark: () => ['001号塔', ''],
      when: 'now',
      to: { url: '/image/upload', fields: () => ({ opid: 'r1' }) },
      remove,
      ...more,
    }),
  ).ctrl
/** Lets the server answer an upload when the test says so: `arrive.get('a.jpg')!()`. */
const arrive = new Map<string, () => void>()
const holdUploads = () =>
  answer(upload, async (_params, _world, { files: [{ name }] }) => {
    await new Promise<void>(resolve => arrive.set(name, resolve))
    return `id of ${name}`
  })

beforeEach(() => {
  signIn()
  remove.mockClear()
  let shots = 0
  client.script.takePhoto = () => localFile(`${++shots}.jpg`)
})

test('time, name and place are burnt into a photo; one that was not taken adds nothing', async () => {
  answer(upload, () => 'p1')
  const list = open()
  const adding = list.add()
  await tapSheet('相机')
  await adding
  expect(JSON.parse(client.native[0][2][1] as string)).toEqual({
    flagTopLeftText: expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/),
    flagTopRightText: '李伟',
    flagBottomText: '001号塔',
    fontSize: 38,
  })
  expect(list.photos).toMatchObject([{ id: 'p1', source: 'camera' }])
  client.script.takePhoto = 'ERROR'
  await list.take()
  expect(list.photos).toHaveLength(1)
})

test('answers that come in another order than the photos went up belong to their own photos', async () => {
  holdUploads()
  const list = open()
  void list.take()
  await settled()
  void list.take()
  await settled()
  for (const name of ['2.jpg', '1.jpg']) {
    arrive.get(name)!()
    await settled()
  }
  void list.remove(list.photos[0])
  await tapQuestion('确认')
  expect(remove.mock.calls).toEqual([['id of 1.jpg']])
  expect(list.photos.map(photo => photo.id)).toEqual(['id of 2.jpg'])
})

test('a photo deleted while it goes up does not stay on the server', async () => {
  holdUploads()
  const list = open()
  void list.take()
  await settled()
  void list.remove(list.photos[0])
  await tapQuestion('确认')
  arrive.get('1.jpg')!()
  await settled()
  expect(remove.mock.calls).toEqual([['id of 1.jpg']])
  expect([list.photos.length, client.files.size]).toEqual([0, 0])
})

test('one that the server did not get stays, is shown as failed, and goes up when asked again', async () => {
  answer(upload, () => new Reply(500))
  const list = open()
  await list.take()
  expect([list.state(list.photos[0]), client.files.size]).toEqual(['failed', 1])
  answer(upload, () => 'p1')
  await list.again()
  expect([list.state(list.photos[0]), list.photos[0].id, client.files.size]).toEqual([undefined, 'p1', 0])
})

test('kept for later, all go up with the record, and what is left over shows again at the next visit', async () => {
  const list = open({ when: 'later' })
  await list.take()
  await list.take()
  expect(askedAll(upload)).toHaveLength(0)
  answer(upload, (_params, _world, { files }) => (files[0].name === '1.jpg' ? 'p1' : ''))
  expect(await list.sendAll()).toBe(1)
  const again = open({ when: 'later' })
  await again.restore()
  expect(again.photos.map(photo => photo.file)).toEqual(['file:///data/2.jpg'])
})
