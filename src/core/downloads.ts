import { deleteFileByPath, files } from '@/plugins/files'
import { phone } from '@/plugins/phone'
import { shareCard, shareFiles, shareText } from '@/plugins/share'
import { context } from './context'
import { busy, coverBriefly, notice, showToastTop, toast } from './feedback'
import { isWebAddress } from './http'

/** An attachment of a record: "01" a picture, "02" a document, else any other file. */
interface AttachmentItem {
  type: string
  fileName: string
  filePath: string
}
/** The name without folders, "#" and "?": in an address "12#塔.pdf" would end at its "#", and lose the ".pdf". */
export const plainName = (name: string) =>
  name
    .split(/[/\\]/)
    .pop()!
    .replace(/[?#]|^\.+$/g, '_') || 'file'
/** No address here has a fragment: "#" belongs to the name. */
export const lastPart = (address: string) => plainName(address.split('?')[0])

/** A short text for each address, so that two files of one name lie in places of their own. */
function addressKey(address: string) {
  let hash = 5381
  for (const letter of address) hash = (Math.imul(hash, 33) ^ letter.codePointAt(0)!) >>> 0
  return hash.toString(36)
}

const placeOf = (address: string, folder: string, name: string) => `${folder}/${addressKey(address)}/${plainName(name)}`
/** This mark lies beside a file while it is written: an app that is closed in the middle leaves half of the file. */
const markOf = (path: string) => `${path}.part`
/** Downloads lie where the phone's other apps find them too. */
const shared = true
async function findWhole(path: string) {
  const isUnfinished = await files.find(markOf(path), shared)
  return isUnfinished ? undefined : files.find(path, shared)
}
async function keepAt(path: string, content: Blob) {
  const mark = await files.save(markOf(path), new Blob(['1']), shared)
  const saved = await files.save(path, content, shared)
  await deleteFileByPath(mark)
  return saved
}
/**
 * The local copy of a file on a server, fetched when there is none yet. `fetched` runs after a download, with the path
 * below the phone's storage.
 */
export async function localCopy(
  address: string,
  folder: string,
  name = lastPart(address),
  fetched?: (path: string) => void,
) {
  const path = placeOf(address, folder, name)
  const known = await findWhole(path)
  if (known) return known
  const saved = await keepAt(path, await fetchFile(address))
  fetched?.(path)
  return saved
}

const longestSilence = 30_000
/** Fetches a whole file. Gives up after 30 seconds without data; there is no limit for the whole. */
export async function fetchFile(address: string, onProgress?: (share: number) => void) {
  if (!isWebAddress(address)) throw new Error(`${address}: not on a server`)
  const giveUp = new AbortController()
  let silence = setTimeout(() => giveUp.abort(), longestSilence)
  try {
    // "12#塔.pdf" is a usual name here, and would be cut off at its sign
    const answer = await fetch(address.replaceAll('#', '%23'), { signal: giveUp.signal })
    const type = answer.headers.get('content-type') ?? ''
    if (!answer.ok || !answer.body) throw new Error(`${address}: ${answer.status}`)
    // the login page of some gateway, which must not lie among the documents for good
    if (type.includes('text/html') && !/\.html?$/i.test(lastPart(address))) throw new Error(`${address}: a web page`)
    const total = Number(answer.headers.get('content-length')) || 0
    const parts: Uint8Array<ArrayBuffer>[] = []
    let got = 0
    const reader = answer.body.getReader()
    while (true) {
      const { done, value } = await reader.read()
      if (done) return new Blob(parts, { type })
      clearTimeout(silence)
      silence = setTimeout(() => giveUp.abort(), longestSilence)
      parts.push(value)
      got += value.length
      if (total) onProgress?.(got / total)
    }
  } finally {
    clearTimeout(silence)
  }
}

/** The first that occurs in the name is its type. */
const pictureTypes = ['gif', 'jpeg', 'png', 'jpg', 'bmp']
const has = (name: string, extension: string) =>
  name.includes(`.${extension}`) || name.includes(`.${extension.toUpperCase()}`)
export function attachmentPlace({
  type,
  fileName,
}: Pick<AttachmentItem, 'type' | 'fileName'>): [folder: string, mime: string] {
  if (type === '02') return ['DULK/doc', has(fileName, 'pdf') ? 'application/pdf' : 'application/msword']
  if (type === '01') return ['DULK/pic', `image/${pictureTypes.find(extension => has(fileName, extension)) ?? 'jpeg'}`]
  return ['DULK/others', has(fileName, 'apk') ? 'application/vnd.android.package-archive' : 'application/octet-stream']
}

const downloading = '正在下载,请稍候...'
/**
 * `mime` may depend on the path under which the file has come to lie. If the user cancels, a film goes on coming to the
 * phone, and is there at the next tap.
 */
export async function fetchThenOpen(
  fetching: () => Promise<string>,
  mime: string | ((path: string) => string),
  cannotOpen: () => unknown,
  failedMs = 3000,
) {
  let path: string | undefined
  let cancel = () => {}
  const cancelled = new Promise<undefined>(resolve => (cancel = () => resolve(undefined)))
  try {
    path = await busy(downloading, () => Promise.race([fetching(), cancelled]), cancel)
  } catch {
    return notice('下载失败', failedMs)
  }
  if (!path) return
  await files.open(path, typeof mime === 'string' ? mime : mime(path)).catch(cannotOpen)
}

/** Opens an attachment in the phone's viewer. */
export function gotoDetailFile(item: AttachmentItem) {
  const [folder, mime] = attachmentPlace(item)
  return fetchThenOpen(
    () => localCopy(item.filePath, folder, item.fileName),
    mime,
    () => toast('打开失败!', 'middle'),
  )
}
/** The local path of a file, which is a picture where `type` is 2; false when it could not be fetched. */
export async function downloadFileAndImg(filePath: string, type?: string | number): Promise<string | false> {
  try {
    return await localCopy(filePath, String(type) === '2' ? 'QAV/PIC' : 'QAV/file')
  } catch {
    toast('下载失败!', 'middle')
    return false
  }
}
/** The help document. Its address ends in ".doc", but may bring a PDF, and the phone's viewers go by the ending. */
async function helpCopy() {
  const address = context.helpDownloadUrl
  const [pdf, doc] = ['help.pdf', 'help.doc'].map(name => placeOf(address, 'Download', name))
  const kept = (await findWhole(pdf)) ?? (await findWhole(doc))
  if (kept) return kept
  const content = await fetchFile(address)
  return keepAt((await content.slice(0, 4).text()) === '%PDF' ? pdf : doc, content)
}
const helpType = (path: string) => (path.endsWith('.pdf') ? 'application/pdf' : 'application/msword')
export const help = () => fetchThenOpen(helpCopy, helpType, () => notice('打开失败', 3000))

const playing = new Set<string>()
/** Plays a voice file of the static file server, once at a time; `say` shows where it stands. */
export async function playAudio(
  path: string,
  say: (label: '正在播放' | '点击重新播放' | '播放异常' | '文件不存在') => void,
) {
  if (playing.has(path)) return
  playing.add(path)
  try {
    const fetching = () => localCopy(context.serverStaticUrl + path, 'Download')
    const address = await busy(downloading, fetching).catch(() => undefined)
    if (!address) return say('文件不存在')
    say('正在播放')
    await phone.play(await files.preview(address))
    say('点击重新播放')
  } catch {
    say('播放异常')
  } finally {
    playing.delete(path)
  }
}

/** Opens an address that a server has named, if it is one of the web. */
export async function openPage(...page: Parameters<typeof phone.browse>) {
  if (isWebAddress(page[0])) await phone.browse(...page)
  else showToastTop('地址无效，请联系管理员!')
}
/** Opens a page inside the client. The page ends by going to an address with "mobile/close", and is then closed. */
export const gotoBrower = (url: string) => openPage(url, false, 'mobile/close')

// ---- sharing --------------------------------------------------------------------------------------------------

export const share = (content: string) => shareText(content)

/** Shares a text (type 1), or files given as addresses joined by commas; all of them or none. */
export async function shareFile(content: string | undefined, type: string | number) {
  if (!content) return toast('分享失败，未获取文件信息！', 'middle')
  const fetchAll = () => Promise.all(content.split(',').map(address => downloadFileAndImg(address, type)))
  const shared = String(type) === '1' ? [content] : await busy('加载中...', fetchAll)
  if (shared.includes(false)) return
  await coverBriefly('加载中...', 8000, () => shareFiles(type, shared.join(',')))
}

/** Sends a link card to a chat app. */
export const ddShare = (link: string, title: string, text: string, thumbnail: string, kind = '0') =>
  shareCard(kind, link, title, text, thumbnail)
