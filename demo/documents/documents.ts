/*
 * Keeps the documents of a world and answers the requests to browse, search, mark, share, rename
 * and upload them. Each list request starts from one of three sets: all documents, those `offered`
 * to a user's roles, or those among them that the user has marked. `inFolder` or `searched` then
 * narrows the set, and `list` turns what is left into records for the client. The changing
 * requests look a document up by id and alter it in place, so the next list shows the change.
 */
import { daysFrom, formatDay, getNowFormatDate } from '../../src/core/dates'
import { type Answers, no, yes } from '../answers'
import { addMenus } from '../menus'
import { keepUpload } from '../session/uploads'
import { part, type Person, type World } from '../world'

addMenus('资料管理', 1600, ['资料管理', 'dataCenterIndex'])
addMenus('资料中心', 1600, ['下载中心', 'dcDownLoadIndex'], ['我的收藏', 'dcShoucangIndex'])

interface Document {
  id: string
  dataName: string
  dataClass: number
  /**
   * The folder it lies in, or null at the top level.
   */
  datatypeId: string | null
  /**
   * Key of the content in `world.uploads`; the client gets it behind "/static".
   */
  path: string
  /**
   * Ids from `roles` joined by commas, as in "1,2,5". Empty text offers the document to nobody.
   */
  rids: string
  uploader: string
  createDate: string
  downloads: number
  /** An official text, which nobody renames. */
  official?: boolean
  /** Who has marked it. */
  favouriteOf: Set<string>
}
/**
 * `datatypeId` is the folder above, null at the top: "folder-4" lies in "folder-3".
 */
interface Folder {
  id: string
  name: string
  datatypeId: string | null
}

const folders: Folder[] = [
  { id: 'folder-1', name: '规程制度', datatypeId: null },
  { id: 'folder-2', name: '作业指导书', datatypeId: null },
  { id: 'folder-3', name: '培训资料', datatypeId: null },
  { id: 'folder-4', name: '无人机培训', datatypeId: 'folder-3' },
]
/** The roles by their names in a person's record. */
const roles = [
  { id: 1, name: '巡视员', enname: 'xsy' },
  { id: 2, name: '班长', enname: 'yjzzr' },
  { id: 3, name: '检修员', enname: 'jxy' },
  { id: 4, name: '无人机飞手', enname: 'wrjfs' },
  { id: 5, name: '管理人员', enname: 'yjzjsy' },
]

/**
 * `marked` holds the ids of people joined by commas and is left out where nobody has marked the
 * document.
 */
const first: [name: string, folder: string | null, rids: string, uploader: string, daysAgo: number, marked?: string][] =
  [
    ['输电线路巡视安全规程.pdf', 'folder-1', '1,2,3,4,5', 'u-sunhao', 200, 'u-liwei,u-wangfang'],
    ['交叉跨越距离限值表.png', 'folder-1', '1,2,5', 'u-sunhao', 90],
    ['杆塔接地电阻测量作业指导书.doc', 'folder-2', '1,2,3', 'u-hejing', 40, 'u-wangfang'],
    ['绝缘子更换作业指导书.pdf', 'folder-2', '3,5', 'u-wujun', 33],
    ['带电作业演示.mp4', 'folder-3', '2,3', 'u-wujun', 20],
    ['多旋翼起飞检查.pdf', 'folder-4', '1,2,4', 'u-xuming', 12, 'u-liwei'],
    ['迎峰度夏保电通知.pdf', null, '1,2,3,4,5', 'u-sunhao', 3, 'u-wangfang,u-sunhao'],
    ['班组通讯录.xlsx', null, '2', 'u-wangfang', 1],
  ]
const classes: [dataClass: number, endings: RegExp][] = [
  [1, /\.(pdf|docx?|xlsx?|pptx?|txt)$/i],
  [2, /\.(png|jpe?g|gif|bmp)$/i],
  [3, /\.(mp4|mpe?g|avi|mov)$/i],
]
/**
 * Goes by the ending alone, whatever its case: "A.PDF" is 1, "a.zip" fits no class and is 4.
 */
const classOf = (name: string) => classes.find(([, endings]) => endings.test(name))?.[0] ?? 4

export const documents = part((world): Document[] =>
  first.map(([dataName, datatypeId, rids, uploader, ago, marked], at) => {
    // The number in the path keeps two documents of the same name apart.
    const path = `/document/${at + 1}/${dataName}`
    const sample = classOf(dataName) === 2 ? '/img/photo.jpg' : '/file/基础施工图.pdf'
    // Has to be stored under the document's own path, or its link would lead to nothing. Pictures
    // share one sample and all other kinds, the video too, share the other.
    world.uploads.set(path, world.uploads.get(sample)!)
    return {
      id: `file-${at + 1}`,
      dataName,
      dataClass: classOf(dataName),
      datatypeId,
      path,
      rids,
      uploader,
      createDate: `${formatDay(daysFrom(new Date(), -ago))} 09:15:00`,
      downloads: 0,
      official: at === 0,
      favouriteOf: new Set(marked?.split(',')),
    }
  }),
)
const byId = (world: World, id: string) => documents(world).find(document => document.id === id)

type Query = Record<string, string>
/**
 * A missing folder in the query and null in a document both count as empty text, so a request
 * without a folder gets only the documents at the top level. Subfolders are not searched:
 * "folder-3" leaves out what lies in "folder-4".
 */
const inFolder = ({ datatypeId = '' }: Query, files: Document[]) =>
  files.filter(file => (file.datatypeId ?? '') === datatypeId)
/** Every condition narrows; a name travels encoded once more than the form. */
const searched = (query: Query, files: Document[], name = decodeURI(query.dataName ?? '')) =>
  files.filter(
    file =>
      (!query.dataClass || String(file.dataClass) === query.dataClass) &&
      (!query.datatype || file.datatypeId === query.datatype) &&
      (!query['createBy.id'] || file.uploader === query['createBy.id']) &&
      (!query.createDate || file.createDate.startsWith(query.createDate.slice(0, 7).replace('/', '-'))) &&
      file.dataName.includes(name),
  )
/** Those that the user's roles may have. */
function offered(world: World, userid: string) {
  // People hold roles by `enname` while documents name them by number, so the names are translated
  // first: "yjzzr" becomes "2", which opens a document with "1,2,5". An unknown user holds no
  // roles and is offered nothing.
  const held = new Set(world.person(userid)?.roles.map(role => role.enname))
  const ids = roles.filter(role => held.has(role.enname)).map(role => String(role.id))
  // Split before comparing, so that an id such as "1" could not match inside "10".
  return documents(world).filter(document => document.rids.split(',').some(id => ids.includes(id)))
}
/**
 * A mark outlives the right to see: a document withdrawn from the user's roles drops out here and
 * returns, still marked, when a role is given back.
 */
const marked = (world: World, userid: string) => offered(world, userid).filter(one => one.favouriteOf.has(userid))

/**
 * Takes the viewer first so that the result can be passed to `map`. `collectionState` tells
 * whether this viewer has marked the document.
 */
const asRecord = (world: World, origin: string, me?: Person) => (one: Document) => {
  const { id, dataName, dataClass, datatypeId, rids, createDate } = one
  return {
    id,
    dataName,
    dataClass,
    datatypeId,
    rids,
    createDate,
    fileFullPath: `${origin}/static${one.path}`,
    username: world.person(one.uploader)?.empName,
    collectionState: one.favouriteOf.has(me?.id ?? '') ? '1' : '0',
  }
}
/**
 * The set of documents follows the `userid` in the query, but the marks shown on them are those of
 * the user who is logged in.
 */
const list =
  (find: (query: Query, world: World) => Document[]): Answers[string] =>
  (query, world, { origin, user }) =>
    yes(find(query, world).map(asRecord(world, origin, user)))

export const answers: Answers = {
  'GET /dataCenter/getDoc': ({ id }) =>
    id && !folders.some(folder => folder.id === id) ? no('目录不存在') : yes(folders.find(folder => folder.id === id)),
  'GET /dataCenter/getAllDataType': ({ datatype }) => (datatype ? yes(folders) : no('参数错误')),
  'GET /dataCenter/getFilesIndex': list((query, world) => inFolder(query, documents(world))),
  'GET /dataCenter/getFilesByClass': list((query, world) => searched(query, documents(world))),
  'GET /dataCenter/getDownloadFilesIndex': list((query, world) => inFolder(query, offered(world, query.userid))),
  'GET /dataCenter/getDownloadFilesByClass': list((query, world) => searched(query, offered(world, query.userid))),
  'GET /dataCenter/getShoucangFilesIndex': list((query, world) => inFolder(query, marked(world, query.userid))),
  // this one decodes a name no further than the form does
  'GET /dataCenter/getShoucangFilesByClass': list((query, world) =>
    searched(query, marked(world, query.userid), query.dataName ?? ''),
  ),
  'GET /dataCenter/getFileDetail'({ id }, world, { origin, user }) {
    const found = byId(world, id)
    return found ? yes(asRecord(world, origin, user)(found)) : no('文件不存在')
  },
  'POST /dataCenter/downloadCount'({ id }, world) {
    const found = byId(world, id)
    if (found) found.downloads++
    return found ? yes() : no('文件不存在')
  },
  'GET /dataCenter/getAllRole': ({ id }, world) =>
    byId(world, id) ? yes(roles.map(({ id, name }) => ({ id, name }))) : no('文件不存在'),
  'POST /dataCenter/addRole'({ ids, roleIds }, world) {
    const found = byId(world, ids)
    // Empty `roleIds` is allowed and takes the document away from all roles; only a missing value
    // is refused.
    if (!found || roleIds === undefined) return no('参数错误')
    // Drops one comma at the end: "1,2," is kept as "1,2".
    found.rids = roleIds.replace(/,$/, '')
    return yes()
  },
  'POST /dataCenter/renameFile'({ id, dataName }, world) {
    const found = byId(world, id)
    if (!found || !dataName) return no('参数错误')
    if (found.official) return { status: '1' }
    // Only the shown name changes. Path and class stay, so existing links go on working and a
    // ".pdf" renamed to ".png" is still class 1.
    found.dataName = decodeURI(dataName)
    return yes()
  },
  'POST /dataCenter/shoucangFile'({ collectionUser, dataId, collectionState }, world) {
    const found = byId(world, dataId)
    // A missing state fails the pattern too, so nothing but "0" or "1" gets through.
    if (!found || !collectionUser || !/^[01]$/.test(collectionState)) return no('参数错误')
    // Being a set, `favouriteOf` takes a repeated mark or unmark without effect.
    if (collectionState === '1') found.favouriteOf.add(collectionUser)
    else found.favouriteOf.delete(collectionUser)
    return yes()
  },
  'POST /dataCenter/dataCenterUpload'({ type, userid, datatypeId }, world, call) {
    // Only the first file counts, and it must come in the form field "file".
    const [file] = call.files
    if (type !== 'fileupload' || !userid || file?.field !== 'file') return no('参数错误')
    // With `rids` empty, a new document shows in the general lists but is offered to no role until
    // `addRole` names some. An empty folder id becomes null, the top level.
    const made: Document = {
      id: world.newId(),
      dataName: file.name,
      dataClass: classOf(file.name),
      datatypeId: datatypeId || null,
      path: keepUpload(world, call, 'document'),
      rids: '',
      uploader: userid,
      createDate: getNowFormatDate(),
      downloads: 0,
      favouriteOf: new Set(),
    }
    documents(world).push(made)
    return yes(asRecord(world, call.origin, call.user)(made))
  },
}
