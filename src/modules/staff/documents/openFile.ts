import { attachmentPlace, fetchFile, fetchThenOpen, plainName } from '@/core/downloads'
import { toast } from '@/core/feedback'
import { http } from '@/core/http'
import { locals } from '@/core/locals'
import { files } from '@/plugins/files'
import { type FileRecord, post } from './requests'

declare module '@/core/locals' {
  interface Stored {
    /** Where each document on the phone came from, by its path: another one may have the same name. */
    documentSources: Record<string, string | undefined>
  }
}

const folders: Record<string, string> = { 1: 'doc', 2: 'pic', 3: 'video' }
/** What the phone's viewers are told of a document, and where it lies on the phone. */
export function placeOf({ dataClass, dataName = '' }: Pick<FileRecord, 'dataClass' | 'dataName'>) {
  const folder = folders[String(dataClass)] ?? 'others'
  const [, mime] = attachmentPlace({ type: { doc: '02', pic: '01' }[folder] ?? '', fileName: dataName })
  return { path: `qav/Download/${folder}/${plainName(dataName)}`, mime: folder === 'video' ? 'video/mpeg' : mime }
}

const remember = (path: string, source?: string) =>
  locals.setObject('documentSources', { ...locals.getObject('documentSources'), [path]: source })

async function download({ id, fileFullPath = '' }: FileRecord, path: string) {
  const content = await fetchFile(fileFullPath)
  // an app that ends meanwhile leaves half a file, which must not pass for the one that lay there
  remember(path)
  const saved = await files.save(path, content, true)
  remember(path, fileFullPath)
  // the server only counts it: nobody waits, and nobody is told
  void http({ ...post('/dataCenter/downloadCount', { id }), quiet: true }).catch(() => {})
  toast(`成功下载到:${saved}`, 'bottom', 3500)
  return saved
}
/** Opens a document in the phone's viewer; it is downloaded the first time only. */
export async function downLoadFile(file: FileRecord) {
  const { path, mime } = placeOf(file)
  const isHere = file.fileFullPath && locals.getObject('documentSources')[path] === file.fileFullPath
  const known = isHere ? await files.find(path, true) : undefined
  await fetchThenOpen(
    async () => known ?? download(file, path),
    mime,
    () => toast('打开失败!', 'bottom'),
  )
}
