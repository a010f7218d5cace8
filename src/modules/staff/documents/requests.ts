import { context } from '@/core/context'
import { decodedTwice } from '@/core/decodedTwice'
import { http, ok, type Params } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { asList } from '@/core/locals'
import { serverPage } from '@/kit/list'
import type { Area } from './areas'
import type { AssumedFolder } from './assumed'

/** A file of the document centre. */
export interface FileRecord {
  id: string
  /** With its extension. */
  dataName?: string
  /** 1 to 4, see `fileClasses`. */
  dataClass?: string | number
  /** The folder that holds it; none at the top. */
  datatypeId?: string | null
  /** The address for the download. */
  fileFullPath?: string
  /** The roles that may have it, joined by commas. */
  rids?: string
  /** Who uploaded it. */
  username?: string
  createDate?: string
}
export const fileClasses = [
  { code: '1', label: '文档' },
  { code: '2', label: '图片' },
  { code: '3', label: '视频' },
  { code: '4', label: '其他' },
] as const

const usualTimeout = 5000
const get = (url: string, params: Params, timeout = usualTimeout) => ({ method: 'get', url, params, timeout }) as const
export const post = (url: string, params: Params) => ({ method: 'post', url, params, timeout: usualTimeout }) as const

const loadFiles = (...request: Parameters<typeof get>) =>
  serverPage<FileRecord>(1, { ...get(...request), success: '0' })
const userOf = ({ perUser }: Area) => ({ userid: perUser && context.user.id })

/** The files of a folder, and the folder above it. */
export async function filesInFolder(area: Area, folder?: string) {
  const answer = await http<{ datatypeId?: string }>(get('/dataCenter/getDoc', { id: folder }, area.timeouts.folder))
  if (!ok(answer, '0')) return { refused: refusalText(answer) || '目录加载失败' }
  const page = await loadFiles(area.inFolder, { ...userOf(area), datatypeId: folder })
  return 'refused' in page ? page : { ...page, above: answer.t?.datatypeId || undefined }
}
export const filesOfClass = (area: Area, dataClass: string, criteria: Params) =>
  loadFiles(area.byClass, { ...userOf(area), dataClass, ...criteria }, area.timeouts.classes)
/** Looks through all folders and classes of the area. */
export const filesNamed = (area: Area, name: string, criteria: Params) =>
  loadFiles(area.byClass, {
    ...userOf(area),
    ...(name && (area.plainName ? { dataName: name } : decodedTwice({ dataName: name }))),
    ...criteria,
  })

/** All folders of an area; nothing when the server refuses. */
export async function foldersOf({ family, perUser }: Area, timeout?: number) {
  const params = { 'createBy.id': perUser && context.user.id, datatype: family }
  const answer = await http<AssumedFolder[]>(get('/dataCenter/getAllDataType', params, timeout))
  return ok(answer, '0') ? asList(answer.t) : undefined
}

export async function fileDetail(id: string) {
  const answer = await http<FileRecord | undefined>(get('/dataCenter/getFileDetail', { id }))
  return ok(answer, '0') ? answer.t : undefined
}

export interface Role {
  id: string | number
  name: string
}
export const rolesOf = (id: string) => http<Role[]>(get('/dataCenter/getAllRole', { id }))
