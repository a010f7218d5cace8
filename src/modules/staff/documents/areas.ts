import type { StateTaking } from '@/core/screens'

/** One of the three parts of the document centre: each has its files by folder and by class. */
export interface Area {
  name: string
  folderTitle: string
  folders: StateTaking<{ item?: string }>
  classes: StateTaking<{ item?: string }>
  /** The requests for the files of a folder and of a class; the second one searches, too. */
  inFolder: string
  byClass: string
  family: 1 | 2
  /** The server answers each user differently. */
  perUser?: true
  /** A name is searched for as it was typed. */
  plainName?: true
  /** The screen of folders has a filter, beside the search by name. */
  folderCriteria?: true
  byUploader?: true
  /** What the mark of a row does: it makes a favourite and takes it back, or only takes it back. */
  mark?: 'toggle' | 'remove'
  /** Files are uploaded here, renamed, and given to roles. */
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
