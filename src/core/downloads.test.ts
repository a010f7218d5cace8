import { beforeEach, expect, test, vi } from 'vitest'
import { client, settled, toasts } from '../../test/client'
import { files } from '@/plugins/files'
import { phone } from '@/plugins/phone'
import { context } from './context'
import {
  attachmentPlace,
  downloadFileAndImg,
  fetchFile,
  gotoDetailFile,
  help,
  lastPart,
  playAudio,
  shareFile,
} from './downloads'
import { feedback } from './feedback'
import { openPic } from './offered'

/** What lies on the file servers; every fetch is counted. */
const served: Record<string, Response | (() => Promise<Response>)> = {}
let fetched: string[]
beforeEach(() => {
  for (const address of Object.keys(served)) delete served[address]
  fetched = []
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    fetched.push(address)
    const there = served[address] ?? new Response('', { status: 404 })
    if (there instanceof Response) return there.clone()
    return Promise.race([
      there(),
      new Promise<never>((_, reject) => options?.signal?.addEventListener('abort', () => reject(new Error('aborted')))),
    ])
  })
})
const native = () => client.native.map(([, , args]) => args)
const overlays = () => feedback.overlays.map(overlay => overlay.text)

test.each([
  ['01', 'plan.PNG', 'DULK/pic', 'image/png'],
  ['01', 'a.jpeg.png', 'DULK/pic', 'image/jpeg'],
  ['01', 'a.jpg', 'DULK/pic', 'image/jpg'],
  ['01', 'scan', 'DULK/pic', 'image/jpeg'],
  ['02', 'report.docx', 'DULK/doc', 'application/msword'],
  ['02', 'x.pdf.doc', 'DULK/doc', 'application/pdf'],
  ['03', 'qav.APK', 'DULK/others', 'application/vnd.android.package-archive'],
  ['', 'data.zip', 'DULK/others', 'application/octet-stream'],
])('an attachment of type %s named %s lies in %s and is %s', (type, fileName, folder, mime) => {
  expect(attachmentPlace({ type, fileName })).toEqual([folder, mime])
})

test('an attachment is fetched once; another of the same name is another file', async () => {
  served['http://img/1/plan.pdf'] = new Response('one')
  served['http://img/2/plan.pdf'] = new Response('two')
  const item = (folder: number) => ({
    type: '02',
    fileName: '../../plan.pdf',
    filePath: `http://img/${folder}/plan.pdf`,
  })
  for (const folder of [1, 2, 1]) await gotoDetailFile(item(folder))
  expect(fetched).toEqual(['http://img/1/plan.pdf', 'http://img/2/plan.pdf'])
  const opened = vi.mocked(files.open).mock.calls
  expect(await Promise.all(opened.map(([address]) => client.files.get(address)!.text()))).toEqual(['one', 'two', 'one'])
  expect(opened[0]).toEqual([expect.stringMatching(/^file:\/\/\/data\/DULK\/doc\/\w+\/plan.pdf$/), 'application/pdf'])
})

test.each([
  ['missing', () => new Response('', { status: 404 })],
  ['a login page', () => new Response('<html>', { headers: { 'content-type': 'text/html' } })],
])('a file that is %s is said, and nothing of it is kept', async (_case, reply) => {
  vi.useFakeTimers()
  served['http://img/a.pdf'] = reply()
  await settled(gotoDetailFile({ type: '02', fileName: 'a.pdf', filePath: 'http://img/a.pdf' }))
  expect({ overlays: overlays(), files: client.files.size }).toEqual({ overlays: ['下载失败'], files: 0 })
  await vi.advanceTimersByTimeAsync(3000)
  expect(overlays()).toEqual([])
})

test('what an app that was closed in the middle has left of a file does not pass for the file', async () => {
  served['http://img/a.pdf'] = new Response('whole')
  const save = files.save
  vi.spyOn(files, 'save').mockImplementation((path, content) =>
    path.endsWith('.pdf') ? save(path, new Blob(['who'])).then(() => new Promise(() => {})) : save(path, content),
  )
  await settled(downloadFileAndImg('http://img/a.pdf'))
  expect(await [...client.files.values()].at(-1)!.text()).toBe('who')
  vi.mocked(files.save).mockRestore()
  const path = await downloadFileAndImg('http://img/a.pdf')
  expect({ content: await client.files.get(String(path))!.text(), files: client.files.size }).toEqual({
    content: 'whole',
    files: 1,
  })
})

test('who does not wait for a film is free at once, and finds it on the phone later', async () => {
  let arrive = (_: Response) => {}
  served['http://img/film.mp4'] = () => new Promise(resolve => (arrive = resolve))
  const open = () => gotoDetailFile({ type: '', fileName: 'film.mp4', filePath: 'http://img/film.mp4' })
  const opened = vi.spyOn(files, 'open')
  const first = open()
  await settled()
  feedback.overlays[0].cancel!()
  await first
  expect(overlays()).toEqual([])
  await settled(arrive(new Response('film')))
  expect(opened).not.toHaveBeenCalled()
  await open()
  expect(opened).toHaveBeenCalledOnce()
  expect(fetched).toHaveLength(1)
})

test('a server that falls silent is given up', async () => {
  vi.useFakeTimers()
  served['http://img/a.pdf'] = () => new Promise(() => {})
  const fetching = expect(fetchFile('http://img/a.pdf')).rejects.toThrow('aborted')
  await vi.advanceTimersByTimeAsync(30_000)
  await fetching
})

test('a file the phone cannot open says so', async () => {
  served['http://img/a.jpg'] = new Response('x')
  vi.mocked(files.open).mockRejectedValue(new Error('no app'))
  await openPic('http://img/a.jpg', 'risk')
  expect(toasts()).toEqual(['打开失败!'])
  context.helpDownloadUrl = 'http://img/a.jpg'
  vi.useFakeTimers()
  await settled(help())
  expect(overlays()).toEqual(['打开失败'])
})

test.each([
  ['%PDF-1.4', 'help.pdf', 'application/pdf'],
  ['a Word document', 'help.doc', 'application/msword'],
])('the help that begins with %s is kept and opened as %s', async (content, name, mime) => {
  context.helpDownloadUrl = 'http://img/qav_help.doc'
  served[context.helpDownloadUrl] = new Response(content)
  for (let time = 0; time < 2; time++) await help()
  for (const opened of [1, 2])
    expect(files.open).toHaveBeenNthCalledWith(opened, expect.stringMatching(`/${name}$`), mime)
  expect(fetched).toHaveLength(1)
})

test('shares a text as it is, and files only when all of them are there', async () => {
  served['http://img/a.jpg'] = new Response('a')
  served['http://img/b.jpg'] = new Response('b')
  await shareFile('巡视完成', 1)
  expect(native()[0].slice(0, 3)).toEqual(['170', 1, '巡视完成'])
  await shareFile('http://img/a.jpg,http://img/b.jpg', 2)
  const paths = String(native()[1][2]).split(',')
  expect(await Promise.all(paths.map(path => client.files.get(path)!.text()))).toEqual(['a', 'b'])
  await shareFile('http://img/a.jpg,http://img/gone.jpg', 2)
  await shareFile('', 2)
  expect({ shared: native().length, toasts: toasts(), overlays: overlays() }).toEqual({
    shared: 2,
    toasts: ['下载失败!', '分享失败，未获取文件信息！'],
    overlays: [],
  })
  expect(await downloadFileAndImg('http://img/gone.jpg')).toBe(false)
})

test('a voice file plays once at a time and says where it stands', async () => {
  context.serverStaticUrl = 'http://img'
  served['http://img/a.mp3'] = new Response('x')
  const said: string[] = []
  const play = (path: string) => playAudio(path, label => said.push(label))
  await Promise.all([play('/a.mp3'), play('/a.mp3')])
  vi.mocked(phone.play).mockRejectedValueOnce(new Error('cannot play'))
  await play('/a.mp3')
  await play('/gone.mp3')
  expect(said).toEqual(['正在播放', '点击重新播放', '正在播放', '播放异常', '文件不存在'])
})

test('an attachment named after its tower keeps its ending, and stays in its folder', async () => {
  vi.stubGlobal('fetch', async () => new Response('%PDF'))
  await gotoDetailFile({ type: '02', fileName: '../12#塔.pdf', filePath: 'http://demo.test/static/1.pdf' })
  expect([...client.files.keys()]).toEqual([expect.stringMatching(/DULK\/doc\/\w+\/12_塔\.pdf$/)])
})
test('an address names its file up to the query, also with "#" in the name', () => {
  expect(lastPart('http://img/route/泉东线1#-5#.kml?v=2')).toBe('泉东线1_-5_.kml')
})
