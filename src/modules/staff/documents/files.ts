import { reactive } from 'vue'
import { context } from '@/core/context'
import { pick } from '@/core/feedback'
import { gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { type Actions, type RowLook, sendAndTell } from '@/kit/list'
import type { Area } from './areas'
import { isMarked } from './assumed'
import { downLoadFile } from './openFile'
import { fileClasses, type FileRecord, post } from './requests'

export const classOf = ({ dataClass }: FileRecord) =>
  (fileClasses.find(({ code }) => code === String(dataClass)) ?? fileClasses[3]).label

export const fileRow = (file: FileRecord): RowLook => ({
  title: file.dataName,
  lines: [[file.username, spokenTime(file.createDate)].filter(Boolean).join(' · ')],
})

/** What an action on a file asks to be as it was read: how often it was opened may stand in its row too. */
export const standingOf = ({ id, dataName }: FileRecord) => [id, dataName]

export interface MenuEntry {
  text: string
  run: () => unknown
}
/** The menu of a file; `more` is what this screen offers beside opening it and its details. */
export async function fileMenu(file: FileRecord, more: MenuEntry[] = []) {
  const entries = [
    { text: '打开', run: () => downLoadFile(file) },
    ...more,
    { text: '查看详情', run: () => gotoDetail('dataDetail', file) },
  ]
  const entry = await pick(file.dataName ?? '', entries, ({ text }) => text)
  await entry?.run()
}

const common = { wait: '请稍候...', success: '0', tellBy: 'bottom' } as const
function shoucangFile({ id }: FileRecord, add: boolean) {
  const params = { collectionUser: context.user.id, dataId: id, collectionState: add ? 1 : 0 }
  const words = add ? { done: '收藏成功', refused: '收藏失败' } : { done: '已取消收藏', refused: '取消收藏失败' }
  return sendAndTell({ ...post('/dataCenter/shoucangFile', params), ...common, ...words })
}

/** The button of each row that makes its file a favourite, or takes that back; see `Area.mark`. */
export function favouriteMark({ mark }: Area): (file: FileRecord) => Actions {
  if (mark === 'remove') {
    return file => [
      {
        label: '取消收藏',
        icon: 'star',
        look: 'aside',
        confirm: ['文件收藏', '是否取消收藏?'],
        run: () => shoucangFile(file, false),
        after: 'reload',
      },
    ]
  }
  if (!mark) return () => []
  /** Whether a file is a favourite, for those that the user has marked or unmarked since the rows were loaded. */
  const changed = reactive(new WeakMap<FileRecord, boolean>())
  return file => {
    const isFavourite = changed.get(file) ?? isMarked(file)
    async function run() {
      if (await shoucangFile(file, !isFavourite)) changed.set(file, !isFavourite)
    }
    return [{ label: isFavourite ? '已收藏' : '收藏', icon: isFavourite ? 'star' : 'star-o', look: 'aside', run }]
  }
}
