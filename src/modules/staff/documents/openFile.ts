import { attachmentPlace, fetchFile, fetchThenOpen, lastPart, plainName } from '@/core/downloads'
import { toast } from '@/core/feedback'
import { http, isWebAddress } from '@/core/http'
import { locals } from '@/core/locals'
import { files } from '@/plugins/files'
import { type FileRecord, post } from './requests'

declare module '@/core/locals' {
  interface Stored {
    /**
     * Which document lies on the phone under a path, by its id: another one may have the same name. It is empty while a
     * download is under way; earlier versions have kept an address, which says nothing.
     */
    documentSources: Record<string, string | undefined>
  }
}

const folders: Record<string, string> = { 1: 'doc', 2: 'pic', 3: 'video' }
const usualEndings: Record<string, string> = { doc: '.doc', pic: '.jpg', video: '.mp4' }
const endingOf = (name: string) => /\.\w{2,5}$/.exec(name)?.[0]
/** What the phone's viewers are told of a document, and where it lies on the phone. They need an ending. */
export function placeOf({
  dataClass,
  dataName = '',
  fileFullPath = '',
}: Pick<FileRecord, 'dataClass' | 'dataName' | 'fileFullPath'>) {
  const folder = folders[String(dataClass)] ?? 'others'
  const plain = plainName(dataName)
  const name = endingOf(plain) ? plain : plain + (endingOf(lastPart(fileFullPath)) ?? usualEndings[folder] ?? '')
  const [, mime] = attachmentPlace({ type: { doc: '02', pic: '01' }[folder] ?? '', fileName: name })
  return { path: `qav/Download/${folder}/${name}`, mime: folder === 'video' ? 'video/mpeg' : mime }
}

const remember = (path: string, id: string) =>
  locals.setObject('documentSources', { ...locals.getObject('documentSources'), [path]: id })
/** Whether the file under a path may be this document: it is, or nobody has remembered which one it is. */
function mayBe({ id }: FileRecord, path: string) {
  const known = locals.getObject('documentSources')[path]
  return known === undefined || known === id || isWebAddress(known)
}

async function download({ id, fileFullPath = '' }: FileRecord, path: string) {
  const content = await fetchFile(fileFullPath)
  // an app that ends meanwhile leaves half a file, which must not pass for the whole one
  remember(path, '')
  const saved = await files.save(path, content, true)
  remember(path, id)
  // the server only counts it: nobody waits, and nobody is told
  void http({ ...post('/dataCenter/downloadCount', { id }), quiet: true }).catch(() => {})
  toast(`成功下载到:${saved}`, 'bottom', 3500)
  return saved
}
/** Opens a document in the phone's viewer; it is downloaded the first time only. */
export async function downLoadFile(file: FileRecord) {
  const { path, mime } = placeOf(file)
  const known = mayBe(file, path) ? await files.find(path, true) : undefined
  await fetchThenOpen(
    async () => known ?? download(file, path),
    mime,
    () => toast('打开失败!', 'bottom'),
  )
}
