import { beforeEach, expect, test, vi } from 'vitest'
import { qavdb } from '@/core/database'
import { dangerFiles, dangerRecords, dsDangerRecords } from '@/domain/local/dangers'
import { saveSpotRecord, spotRecords } from '@/domain/local/spotRecords'
import { checkIn, visits } from '@/domain/local/visits'
import { phone } from '@/plugins/phone'
import { Reply } from '../../../../demo/answers'
import { answer, asked, askedAll, client, localFile, shownScreen, signIn, silence } from '../../../../test/client'
import { clip, dataCentre, photo, send, through, waiting } from '../../../../test/waiting'

beforeEach(async () => {
  signIn('liwei')
  await qavdb.ready()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
const spot = { sspflag: '1' }
const [post, handOver] = ['POST /offline/addOlvuJobOP', 'POST /offline/autoUploadDangerFromXunShi']
const here = { latitude: 1, lontitude: 1 }

test('the patrol section counts what is checked out, and also leads to the upload for a channel alone', async () => {
  await checkIn({}, here, [photo('open')])
  expect((await dataCentre()).visits.button).toBeUndefined()

  await checkIn({ sspflag: 'tdfile', opstatus: '2' }, here, [photo('td')])
  const { visits: section } = await dataCentre()
  expect(await through(section.tap())).toEqual(['离线数据: 是否进入巡视记录上传页面？'])
  expect(section.button).toBe('上传')
  expect(section.state).toBe('ready')
  expect(shownScreen()?.name).toBe('rgMyXunshiRecord_offline')

  await waiting.visit('001', [photo('a'), photo('b'), photo('gone up', { sent: '1' }), clip('c')])
  expect((await dataCentre()).visits.note).toBe('(待上传:记录1条|图片2张)(待上传:通道记录1条)')
})

test('spot visits go up record first, and the next does not wait for the hand-over', async () => {
  const abnormal = photo('bad', { tableid: '1', isdanger: '1', buiid: 'c7', type_id: 'u1' })
  await waiting.visit('001', [abnormal, clip('c')], spot)
  await waiting.visit('003', [photo('plain')], spot)
  await waiting.visit('004')
  await checkIn(spot, here)
  const { spots } = await dataCentre()
  await through(spots.tap())

  const sent = client.requests.filter(seen => seen.key.startsWith('POST'))
  expect(sent.map(({ files: [file], params }) => file?.name ?? params.opid ?? `over ${params.opids}`)).toEqual([
    'v001',
    'bad.jpg',
    'c.mp4',
    'c-cover.jpg',
    'v003',
    'plain.jpg',
    'over v001',
    'over v003',
  ])
  const [record, bad, video, cover, , plain] = sent.map(seen => seen.params)
  expect(record).toMatchObject({ countPic: '2', latitudeGps: '36.66', longitudeGps: '117.05', opstatusStr: '2' })
  expect(bad).toMatchObject({ type: 'olvu', newPzFlag: '1', contentId: 'c7', typeId: 'u1', towerId: 'l-qd-001' })
  expect(video).toEqual({ userid: 'u-liwei', type: '1', opid: 'v001' })
  expect(cover).toEqual({ type: 'xsspfm', userid: 'u-liwei', opid: 'v001', videoId: expect.stringMatching(/^n-/) })
  expect(plain.isdanger).toBe('0')
  for (const member of ['contentId', 'newPzFlag']) expect(plain).not.toHaveProperty(member)
  expect(spots.state).toBe('done')
  expect(await visits.count()).toBe(2)
})

test('a failed photo ends the run: the visit before it is complete, the one after it untouched', async () => {
  for (const no of ['001', '002', '003']) await waiting.visit(no, [photo(no)], spot)
  answer('POST /image/uploadImageForNewURL', ({ opid }) => (opid === 'v002' ? silence() : { id: 'f' }))
  // its failure holds nothing back
  answer(handOver, () => new Reply(500))
  const { spots } = await dataCentre()
  expect(await through(spots.tap())).toContain('离线数据上传: 网络不稳定!')
  expect(askedAll(handOver).map(seen => seen.params.opids)).toEqual(['v001'])
  expect((await visits.all()).map(row => `${row.opid} ${row.posted}`)).toEqual(['v002 1', 'v003 undefined'])
  expect(spots).toMatchObject({ state: 'ready', note: '(待上传:2条)' })
})

test('without a position the section is ready again, and nothing has gone', async () => {
  await waiting.visit('001', [], spot)
  phone.fix = () => Promise.reject(new Error('定位失败'))
  const { spots } = await dataCentre()
  await through(spots.tap().catch(() => {}))
  expect({ state: spots.state, requests: client.requests }).toEqual({ state: 'ready', requests: [] })
})

test('a visit that is refused for good holds up no other, and is deleted only when the user says so', async () => {
  await waiting.visit('001', [photo('a')], spot)
  await waiting.visit('003', [], spot)
  answer(post, ({ opid }) => ({ status: opid === 'v001' ? '0' : '1' }))
  const left = async () => (await visits.all()).map(row => row.opid)
  expect((await through(send.spots())).join()).toContain('服务器未接收该记录')
  expect(await left()).toEqual(['v001', 'v003'])
  await through(send.spots(), '保留')
  expect({ left: await left(), filesLeft: client.files.size }).toEqual({ left: ['v001'], filesLeft: 1 })
  expect((await through(send.spots())).join()).toContain('再次拒绝')
  expect({ left: await left(), filesLeft: client.files.size }).toEqual({ left: [], filesLeft: 0 })
})

test('where the server cannot say whether a visit has arrived, it goes up again, and no error is told', async () => {
  await waiting.visit('001', [], spot)
  answer(post, silence)
  await through(send.spots())
  answer(post, () => ({ status: '1' }))
  answer('GET /xunshi/getOlvuJobOpList', () => new Reply(500))
  const told = await through(send.spots())
  expect({ left: await visits.count(), lookUps: askedAll('GET /xunshi/getOlvuJobOpList').length }).toEqual({
    left: 0,
    lookUps: 1,
  })
  expect(told.join()).not.toContain('系统错误')
})

test('a problem goes up with every column, and its files with its own time', async () => {
  const time = '2026-12-01 08:00:00'
  await waiting.problem('p1', '001', ['p.jpg', 'p.m4a'], { SDSS: 'a', FXBXSTR: '破损', startTimeStr: time })
  await waiting.problem('acceptance', '001', [], { danger_sources: '1' })
  const { dangers } = await dataCentre()
  expect(dangers.note).toBe('(待上传:1条)')
  expect(await through(dangers.tap())).toEqual(['离线数据: 上传离线数据？', '上传成功!'])
  const by = { userid: 'u-liwei', lixianFlag: '1', time }
  expect(client.requests.map(seen => seen.params)).toEqual([
    {
      id: 'p1',
      current: 'u-liwei',
      recordUserId: 'u-liwei',
      startTimeStr: time,
      recordTower: 'l-qd-001',
      recordRemarks: '锈蚀100%',
      SDSS: 'a',
      sdss: 'a',
      FXBXSTR: '破损',
      fxbxStr: '破损',
    },
    { ...by, type: 'fxsb', groupid: 'o-1', opid: 'p1' },
    { ...by, type: '2', fileType: '1', recordId: 'p1', trackingId: '', voiceLength: '3' },
  ])
  expect(dangers.state).toBe('done')
  expect(dangers.note).toBe('暂无待上传数据')
  expect(await dangerRecords.count()).toBe(1)
})

test('a column that the shell has filled, and that no screen names, goes up too', async () => {
  await waiting.problem('p1', '001')
  await qavdb.run('ALTER TABLE OLVU_DANGER_RECORD ADD COLUMN phase text')
  await qavdb.run("UPDATE OLVU_DANGER_RECORD SET phase = 'A'")
  await through((await dataCentre()).dangers.tap())
  expect(asked('POST /offline/addDangerRecord')).toMatchObject({ id: 'p1', phase: 'A' })
  expect(asked('POST /offline/addDangerRecord')).not.toHaveProperty('account')
})

test.each(['id', 'ID'])(
  "a shell's own problem, its key spelled %s, goes up with all the shell's columns",
  async key => {
    if (key === 'ID') await qavdb.run('ALTER TABLE DS_DANGER_RECORD RENAME COLUMN id TO ID')
    await qavdb.run('ALTER TABLE DS_DANGER_RECORD ADD COLUMN recordRemarks text')
    await qavdb.run('ALTER TABLE DS_DANGER_RECORD ADD COLUMN recordUserId text')
    const row = { id: 'ds', current: 'u-liwei', recordTower: 'l-qd-001', startTimeStr: '2026-12-01 08:00:00' }
    const more = { recordUserId: 'u-liwei', recordRemarks: '锈蚀' }
    await qavdb.transaction([
      dsDangerRecords.insert([row, { ...row, id: 'hers', current: 'u-wangfang' }]),
      { sql: 'UPDATE DS_DANGER_RECORD SET recordUserId = ?, recordRemarks = ?', params: Object.values(more) },
      dangerFiles.insert({ id: 'f', record_id: 'ds', type: '1', filepath: localFile('ds.jpg') }),
    ])
    const { dangers } = await dataCentre()
    expect(dangers.note).toBe('(待上传:1条)')
    await through(dangers.tap())
    expect(asked('POST /offline/addDsDangerRecord')).toEqual({ ...row, ...more, [key]: 'ds' })
    expect(asked('POST /image/upload')).toMatchObject({ opid: 'ds', time: row.startTimeStr })
    expect(await dsDangerRecords.count()).toBe(1)
    expect(client.files.size).toBe(0)
  },
)

test('a refused problem stays with its files, and the others go on', async () => {
  await waiting.problem('p1', '001', ['p1.jpg'], { recordRemarks: '' })
  await waiting.problem('p2', '001', ['p2.jpg'])
  const { dangers } = await dataCentre()
  expect(await through(dangers.tap())).not.toContain('上传成功!')
  expect(dangers.state).toBe('ready')
  expect(asked('POST /image/upload')!.opid).toBe('p2')
  expect([...client.files.keys()]).toEqual(['file:///data/p1.jpg'])
})

test('a voice note that the server refuses without a word stays on the phone', async () => {
  await waiting.problem('p1', '001', ['p.m4a'])
  answer('POST /user/audioRecorderUpload', () => ({ status: '1' }))
  expect(await through((await dataCentre()).dangers.tap())).not.toContain('上传成功!')
  expect({ rows: await dangerFiles.count(), files: client.files.size }).toEqual({ rows: 1, files: 1 })
})

test.each([
  ['record', 'POST /offline/addOlvuPatRecord'],
  ['photo', 'POST /image/upload'],
])('a spot record whose %s the server does not take stays on the phone, with its photo', async (_, request) => {
  const photo = { id: 'f', record_id: 'r', file_type: '1', file_path: localFile('spot.jpg'), order_num: 1 }
  await saveSpotRecord({ id: 'r', pat_user: 'u-liwei', pat_time: '2026-12-01 08:00:00' }, [photo])
  answer(request, () => ({ status: '0', flag: '用户无权限' }))
  const { spots } = await dataCentre()
  await through(spots.tap())
  expect({ records: await spotRecords.count(), files: [...client.files.keys()] }).toEqual({
    records: 1,
    files: [photo.file_path],
  })
})

test.each(['spots', 'dangers'] as const)('%s: with nothing waiting it is done without a request', async name => {
  const section = (await dataCentre())[name]
  await through(section.tap())
  expect({ state: section.state, requests: client.requests }).toEqual({ state: 'done', requests: [] })
})
