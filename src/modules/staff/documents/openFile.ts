import { attachmentPlace, fetchFile, fetchThenOpen, lastPart, plainName } from '@/core/downloads'
import { toast } from '@/core/feedback'
import { http } from '@/core/http'
import { locals } from '@/core/locals'
import { files } from '@/plugins/files'
import { type FileRecord, post } from './requests'

declare module '@/core/locals' {
  interface Stored {
    /**
     * The id of the document that lies under each path of the phone, because two documents may have the same name. The
     * id is empty while the document is being downloaded.
     */
    documentSources: Record<string, string | undefined>
  }
}

const folders: Record<string, string> = { 1: 'doc', 2: 'pic', 3: 'video' }
const usualEndings: Record<string, string> = { doc: '.doc', pic: '.jpg', video: '.mp4' }
const endingOf = (name: string) => /\.\w{2,5}$/.exec(name)?.[0]
/** Where a document lies on the phone, and its type for the phone's viewers, which also need an ending in its name. */
export function placeOf({
  dataClass,
  dataName = '',
  fileFullPath = '',
}: Pick<FileRecord, 'dataClass' | 'dataName' | 'fileFullPath'>) {
  const folder = folders[String(dataClass)] ?? 'others'
  const plain = plainName(dataName)
  const name = endingOf(plain) ? plain : plain + (endingOf(lastPart(fileFullPath)) ?? usualEndings[folder] ?? '')
  const attachmentType = { doc: '02', pic: '01' }[folder] ?? ''
  const [, mime] = attachmentPlace({ type: attachmentType, fileName: name })
  return { path: `qav/Download/${folder}/${name}`, mime: folder === 'video' ? 'video/mpeg' : mime }
}

const remember = (path: string, id: string) =>
  locals.setObject('documentSources', { ...locals.getObject('documentSources'), [path]: id })
/** Whether the file under that path may be this document. Of one that was there before the client, nobody knows. */
function mayBe({ id }: FileRecord, path: string) {
  const known = locals.getObject('documentSources')[path]
  return known === undefined || known === id
}

async function download({ id, fileFullPath = '' }: FileRecord, path: string) {
  const content = await fetchFile(fileFullPath)
  // if the phone ends the client meanwhile, half a file lies there: without an id it does not pass for the document
  remember(path, '')
  const saved = await files.save(path, content, true) // where the phone's other apps find it too
  remember(path, id)
  // the server counts the downloads: nobody waits for that, or is told when it fails
  void http({ ...post('/dataCenter/downloadCount', { id }), quiet: true }).catch(() => {})
  toast(`成功下载到:${saved}`, 'bottom', 3500)
  return saved
}
/** Opens a document in the phone's viewer. It is only downloaded the first time. */
export async function downLoadFile(file: FileRecord) {
  const { path, mime } = placeOf(file)
  const onPhone = mayBe(file, path) ? await files.find(path, true) : undefined
  await fetchThenOpen(
    async () => onPhone ?? download(file, path),
    mime,
    () => toast('打开失败!', 'bottom'),
  )
}
