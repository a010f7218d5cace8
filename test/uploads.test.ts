import { beforeEach, expect, test, vi } from 'vitest'
import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { feedback } from '@/core/feedback'
import { type Sent, transports } from '@/core/transports'
import { files } from '@/plugins/files'
import { faultOrders } from '../demo/dayplanpatrol/faults'
import { channelVisits } from '../demo/patrol/channel'
import { spotRecords } from '../demo/patrol/notes'
import { visits } from '../demo/patrol/patrol'
import { dangers, recordFiles } from '../demo/risk/dangers'
import { answer, askedAll, client, resetClient, type Seen, signIn } from './client'
import { clip, dataCentre, faultList, photo, send, through, visitList, waiting } from './waiting'

// What holds for every upload of work that was done without signal.

async function begin() {
  vi.useRealTimers()
  resetClient()
  signIn('liwei')
  await qavdb.ready()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
}
beforeEach(begin)

/** Work that waits on the phone, by kind. */
const waitingWork = {
  async visits() {
    await waiting.visit('001', [photo('in', { fileremarkname: '签到' }), photo('unit')])
    await waiting.problem('p1', '001', ['p1.jpg', 'p1.m4a'])
    await waiting.visit('005', [photo('td', { tableid: 'tdfile' })], { sspflag: 'tdfile' })
  },
  async spotVisits() {
    await waiting.visit('001', [photo('bad', { isdanger: '1' }), clip('clip')], { sspflag: '1' })
    await waiting.visit('003', [], { sspflag: '1' })
  },
  async spots() {
    await waiting.spot('s1', ['s1.jpg', 's1.m4a'])
    await waiting.spot('s2', ['s2.mp4'])
  },
  async dangers() {
    await waiting.problem('p1', '001', ['p1.jpg', 'p1.m4a'])
    await waiting.problem('p2', '003')
  },
  async faults() {
    await waiting.fault(1, ['f1.jpg', 'f2.jpg'])
    await waiting.fault(2)
  },
}

/** The records of the server, each with the names of its files. */
function onServer() {
  const { world } = client
  const names = (record: unknown) =>
    JSON.stringify(record)
      .match(/(?<=-\d+-)[\w.-]+\.(jpg|m4a|mp4)/g)
      ?.sort()
  const problems = dangers(world).map(({ id }) => ({ id, files: recordFiles(world).filter(file => file.opid === id) }))
  // the demo names the problem of a photo after that photo, whose id is another one each time
  const idOf = ({ id }: { id: string }) => id.replace(/-of-.*/, '')
  return [
    ...[...visits(world), ...channelVisits(world)].map(one => [one.opid, names(one)]),
    ...[...problems, ...spotRecords(world)].map(one => [idOf(one), names(one)]),
    ...faultOrders(world).map(one => [one.id + one.status, names(one)]),
  ].sort((a, b) => String(a).localeCompare(String(b)))
}
async function rowsLeft() {
  const tables = ['olvu_job_opfile', 'OLVU_DANGER_RECORD', 'danger_file', 'olvu_pat_record', 'olvu_pat_record_file']
  let rows = 0
  for (const table of [...tables, 'olvu_fault_patrol', 'olvu_fault_files', 'olvu_job_op WHERE remark IS NULL'])
    rows += await qavdb.count(`SELECT count(1) FROM ${table}`)
  return rows
}

/** A file by its name, any other request by its address and its record; nothing for one that only asks. */
function delivery({ key, files: [file], params }: Seen) {
  if (file) return file.name
  if (/add|save|autoUpload/.test(key)) return `${key} ${params.opid ?? params.opids ?? params.id}`
}
const deliveries = (requests = client.requests) => requests.flatMap(seen => delivery(seen) ?? [])

/**
 * Breaks the connection at that request, for good; with `arrives`, the server still gets it. Returns a function that
 * mends the connection, and lists what was sent and answered before.
 */
function cutAt(place: number, arrives: boolean) {
  const whole = transports.web
  const heard: Seen[] = []
  let count = 0
  transports.web = async (sent: Sent) => {
    const at = count++
    if (at > place || (at === place && !arrives)) return { status: -1, text: '' }
    const got = await whole(sent)
    if (at === place) return { status: -1, text: '' }
    heard.push(client.requests.at(-1)!)
    return got
  }
  return () => {
    transports.web = whole
    return deliveries(heard)
  }
}

test.each<[keyof typeof waitingWork, (keyof typeof send)[]]>([
  ['visits', ['visits', 'visits', 'dangers']],
  ['spotVisits', ['spots', 'spots']],
  ['spots', ['spots', 'spots']],
  ['dangers', ['dangers', 'dangers']],
  ['faults', ['faults', 'faults']],
  // what two controls can send, the one cut and the other going on
  ['visits', ['visits', 'dangers', 'visits']],
  ['visits', ['dangers', 'visits', 'dangers']],
  ['spotVisits', ['spots', 'visits', 'spots']],
])(
  '%s, sent by %j and cut at any request: nothing is lost, nothing that was heard goes again',
  async (kind, [first, ...rest]) => {
    await waitingWork[kind]()
    const onPhone = [...client.files.keys()].map(address => address.split('/').pop()!)
    await through(send[first]())
    const requests = client.requests.length
    for (const next of rest) await through(send[next]())
    const whole = onServer()
    expect(requests).toBeGreaterThan(2)
    expect(whole.flat(2)).toEqual(expect.arrayContaining(onPhone))

    for (let place = 0; place < requests; place++) {
      for (const arrives of [false, true]) {
        const where = `cut at ${place}, ${arrives ? 'after' : 'before'} the server`
        await begin()
        await waitingWork[kind]()
        const mend = cutAt(place, arrives)
        expect((await through(send[first]())).join(), where).not.toContain('成功')
        const heard = mend()
        const arrived = deliveries(client.requests.splice(0))
        for (const next of rest) await through(send[next]())

        const again = deliveries().filter(one => arrived.includes(one))
        expect(
          again.filter(one => heard.includes(one)),
          where,
        ).toEqual([])
        // these may go twice: `autoUpload`, as no request tells whether it has arrived, files that go ahead of their record,
        // as the server lists none before that has come, and a problem of which the visit has brought a part
        const mayRepeat = /autoUpload|^(in|unit|td).jpg|p1.m4a/
        const isCarried = kind === 'visits' && first === 'visits'
        expect(
          again.filter(one => !mayRepeat.test(one) && !(isCarried && one.endsWith('addDangerRecord p1'))),
          where,
        ).toEqual([])
        expect(await rowsLeft(), where).toBe(0)
        // sent from the list of records, such a visit goes up as an ordinary one, and the server's records differ
        if (kind === 'spotVisits' && rest[0] === 'visits') continue
        expect(onServer(), where).toEqual(whole)
        // the photos of a fault order stay on the phone: see `removePatrol`
        expect(client.files.size, where).toBe(kind === 'faults' ? 2 : 0)
        const posts = [...arrived, ...deliveries()].filter(one => one.endsWith('addDangerRecord p1')).length
        const carried = askedAll('POST /manualPatrol/addOlvuJobOP').filter(({ body }) =>
          `${body as string}`.includes('=p1'),
        )
        expect(
          [isCarried ? 1 : posts, carried.length].filter(times => times > 1),
          where,
        ).toEqual([])
      }
    }
  },
  60_000,
)

const unitPhotos = 'POST /manualPatrol/uploadImageForNewURL'
test('300 photos are in memory one at a time', async () => {
  await waiting.visit(
    '001',
    Array.from({ length: 300 }, (_, at) => photo(`many${at}`)),
  )
  const read = files.read.bind(files)
  let most = 0
  const reads = vi.spyOn(files, 'read').mockImplementation(address => {
    most = Math.max(most, reads.mock.calls.length - askedAll(unitPhotos).length)
    return read(address)
  })
  await through(send.visits())
  expect({ most, photos: visits(client.world).at(-1)!.photos.length }).toEqual({ most: 1, photos: 300 })
})

const strangers = {
  'another user': () => signIn('zhaolei'),
  'the same on another deployment': () => (context.serverUrl = context.serverUrl.replace('demo', 'other')),
}
test.each(Object.entries(strangers))('%s neither sees nor sends nor deletes what waits', async (_, change) => {
  await waitingWork.visits()
  await waitingWork.spots()
  await waitingWork.faults()
  await waiting.visit('007', [photo('spot')], { sspflag: '1' })
  const [rows, onPhone] = [await rowsLeft(), client.files.size]
  change()

  expect({ visits: (await visitList()).rows, faults: (await faultList()).rows }).toEqual({ visits: [], faults: [] })
  expect(Object.values(await dataCentre()).map(one => one.note)).toEqual(Array(3).fill('暂无待上传数据'))
  await waiting.visit('001', [], { opid: 'his' })
  for (const control of Object.values(send)) await through(control())
  expect(deliveries()).toEqual(['POST /manualPatrol/addOlvuJobOP his'])
  expect(client.requests.at(-1)!.body).not.toContain('uavDangerRecordList')
  expect({ rows: await rowsLeft(), files: client.files.size }).toEqual({ rows, files: onPhone })
})

test.each(Object.entries(strangers))('a run ends in silence when %s is there', async (_, change) => {
  await waitingWork.visits()
  const { serverUrl } = context
  const whole = transports.web
  transports.web = sent => {
    // the run asks first whether the visit is open on the server
    if (!sent.url.includes('uploadImage')) return whole(sent)
    transports.web = whole
    return whole(sent).finally(change)
  }
  expect(await through(send.visits())).toEqual(['数据上传: 确定进行上传吗？'])
  expect(deliveries()).toEqual(['in.jpg'])

  context.serverUrl = serverUrl
  signIn('liwei')
  await through(send.visits())
  expect(deliveries().filter(one => one === 'in.jpg')).toHaveLength(1)
  expect(await rowsLeft()).toBe(0)
})

test('two controls at once make one run', async () => {
  await waitingWork.visits()
  expect(await through(Promise.all([send.visits(), send.visits(), send.dangers()]))).toContain('正在上传，请稍候...')
  expect(new Set(deliveries()).size).toBe(deliveries().length)
})

test('nothing is sent while another page uploads', async () => {
  await waitingWork.dangers()
  const request = (_name: string, _options: object, work: (lock: null) => unknown) => work(null)
  vi.stubGlobal('navigator', { locks: { request } })
  const told = await through(send.dangers()).finally(vi.unstubAllGlobals)
  expect({ told: told.at(-1), deliveries: deliveries() }).toEqual({ told: '正在上传，请稍候...', deliveries: [] })
})

test('the overlay tells how far it is, and its cancel breaks off the transfer', async () => {
  await waitingWork.visits()
  const whole = transports.web
  let shown = ''
  transports.web = sent => {
    if (deliveries().length !== 1 || typeof sent.body === 'string') return whole(sent)
    sent.onProgress!(0.426)
    shown = feedback.overlays.at(-1)!.text
    feedback.overlays.at(-1)!.cancel!()
    return new Promise(end => sent.signal!.addEventListener('abort', () => end({ status: -1, text: '' })))
  }
  const told = await through(send.visits())
  expect(shown).toBe('正在上传第1/2条巡视数据\n巡视图片数量（2/2）\n进度：43%')
  expect(told.slice(1)).toEqual(['数据上传: 确定取消上传数据吗？', '上传失败！', '已取消上传'])
  expect({ deliveries: deliveries(), overlays: feedback.overlays }).toEqual({ deliveries: ['in.jpg'], overlays: [] })
})

test.each<[keyof typeof waitingWork, keyof typeof send, string, string]>([
  ['visits', 'visits', 'in.jpg', '图片上传: 本地图片已不存在，请联系管理员'],
  ['visits', 'visits', 'p1.m4a', '图片上传: 风险上报本地图片已不存在，请联系管理员'],
  ['spotVisits', 'spots', 'bad.jpg', '离线数据上传: 手机中的文件已无法读取'],
  ['spotVisits', 'spots', 'clip.mp4', '手机中的文件已无法读取'],
  ['spots', 'spots', 's2.mp4.jpg', '手机中的文件已无法读取'],
  ['dangers', 'dangers', 'p1.jpg', '手机中的文件已无法读取'],
  ['faults', 'faults', 'f2.jpg', '上传失败，请检查网络是否连接！'],
])(
  '%s by %s: %s is missing, which is told, and the record waits until the user gives it up',
  async (kind, by, name, text) => {
    await waitingWork[kind]()
    client.files.delete(`file:///data/${name}`)
    expect(await through(send[by]())).toContain(text)
    expect((await through(send[by](), '保留')).join()).toMatch(/是否放弃.*部分数据未上传/s)
    expect(await rowsLeft()).toBeGreaterThan(0)
    expect(await through(send[by]())).toContain('放弃文件: 确定放弃文件吗？')
    expect(await rowsLeft()).toBe(0)
    expect(new Set(deliveries()).size).toBe(deliveries().length)
  },
)

test.each<[keyof typeof waitingWork, keyof typeof send, string, string]>([
  ['visits', 'visits', '/manualPatrol/uploadImageForNewURL', '图片上传: 上传出错了，请联系管理员？'],
  ['visits', 'visits', '/manualPatrol/uploadXunshiDangerImages', '图片上传: 上传出错了，请联系管理员？'],
  ['spotVisits', 'spots', '/image/uploadImageForNewURL', '离线数据上传: 服务器未接收该文件'],
  ['spotVisits', 'spots', '/xunshi/videoUpload', '网络不稳定，录像上传失败!'],
  ['spotVisits', 'spots', '/image/upload', '上传图片: 服务器未接收该文件'],
  ['spots', 'spots', '/offline/audioRecorderUpload', '服务器未接收该文件'],
  ['dangers', 'dangers', '/user/audioRecorderUpload', '服务器未接收该文件'],
  ['faults', 'faults', '/faultPatrol/uploadYsDangerImages', '图片上传: 上传出错了，请联系管理员？'],
])('%s by %s: what %s refuses is told, and keeps its record waiting', async (kind, by, url, text) => {
  await waitingWork[kind]()
  answer(`POST ${url}`, () => ({ resultInfo: 'error' }))
  const told = await through(send[by]())
  expect(told).toContain(text)
  expect(told.join()).not.toContain('成功')

  const refused = deliveries(askedAll(`POST ${url}`))
  client.requests.length = 0
  answer(`POST ${url}`)
  await through(send[by]())
  expect(deliveries()).toEqual(expect.arrayContaining(refused))
  expect(await rowsLeft()).toBe(0)
})
