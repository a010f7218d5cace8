import type { StateTaking } from '@/core/screens'

/** One of the three parts of the document centre: each shows its files by folder, and by class. */
export interface Area {
  name: string
  folderTitle: string
  folders: StateTaking<{ item?: string }>
  classes: StateTaking<{ item?: string }>
  /** The address for the files of a folder. */
  inFolder: string
  /** The address for the files of a class, and for a search. */
  byClass: string
  /** The server's number for the folders of this area. */
  family: 1 | 2
  /** Each user has files of his own here: the requests say who asks. */
  perUser?: true
  /** The name to search for is sent as it was typed; elsewhere it is encoded. */
  plainName?: true
  /** The screen of folders has a filter too, beside the search by name. */
  folderCriteria?: true
  /** The filter can also ask for who has uploaded a file. */
  byUploader?: true
  /** A row has a button that makes the file a favourite and takes that back, or one that only takes it back. */
  mark?: 'toggle' | 'remove'
  /** The user can upload files here, rename them, and say which roles may have them. */
  manages?: true
  timeouts: { folder: number; classes: number; types: number }
}

export type AreaName = 'management' | 'downloads' | 'favourites'
const areas: Record<AreaName, Area> = {
  management: {
    name: '资料管理',
    folderTitle: '资料管理（目录）',
    folders: 'dataCenterIndex',
    classes: 'dataCenter',
    inFolder: '/dataCenter/getFilesIndex',
    byClass: '/dataCenter/getFilesByClass',
    family: 1,
    manages: true,
    timeouts: { folder: 5000, classes: 5000, types: 5000 },
  },
  downloads: {
    name: '下载中心',
    folderTitle: '下载中心（目录）',
    folders: 'dcDownLoadIndex',
    classes: 'fileDownload',
    inFolder: '/dataCenter/getDownloadFilesIndex',
    byClass: '/dataCenter/getDownloadFilesByClass',
    family: 2,
    perUser: true,
    folderCriteria: true,
    mark: 'toggle',
    timeouts: { folder: 20_000, classes: 15_000, types: 15_000 },
  },
  favourites: {
    name: '我的收藏',
    folderTitle: '我的收藏',
    folders: 'dcShoucangIndex',
    classes: 'dcShoucang',
    inFolder: '/dataCenter/getShoucangFilesIndex',
    byClass: '/dataCenter/getShoucangFilesByClass',
    family: 2,
    perUser: true,
    plainName: true,
    folderCriteria: true,
    byUploader: true,
    mark: 'remove',
    timeouts: { folder: 20_000, classes: 5000, types: 5000 },
  },
}

export interface AreaParams {
  area: AreaName
  /** The folder or the class that is shown. */
  item?: string
}
export const areaOf = ({ area }: AreaParams) => areas[area]
