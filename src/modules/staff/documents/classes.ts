import { goto, later, switchTo } from '@/core/screens'
import { listScreen, type ListScreen } from '@/kit/list'
import { askedAhead } from '@/kit/load'
import { areaOf, type AreaParams } from './areas'
import type { AssumedFolder } from './assumed'
import { asSent, criteria } from './criteria'
import { favouriteMark, fileMenu, fileRow, standingOf } from './files'
import { fileClasses, type FileRecord, filesOfClass, foldersOf } from './requests'

/** The files of one class from all folders. Opened from a menu, it begins with the first class. */
export function classesCtrl(params: AreaParams) {
  const area = areaOf(params)
  let types: (() => Promise<AssumedFolder[] | undefined>) | undefined
  function allDataType() {
    types ??= askedAhead(() => foldersOf(area, area.timeouts.types))
    return types()
  }
  // the filter needs the folders: they are asked for after the files
  later(1000, allDataType)

  const setRights = (file: FileRecord) => ({
    text: '权限修改',
    run: () => goto('dataRole', { item: { ...file, path: 'dataCenter' } }),
  })
  const screen: ListScreen<FileRecord> = listScreen<FileRecord>({
    title: () => `${area.name}（${fileClasses.find(({ code }) => code === screen.tab)!.label}）`,
    tabs: { items: fileClasses, first: params.item && String(params.item) },
    search: {
      placeholder: '名称、上传人或日期',
      finds: ({ dataName, username, createDate }, text) =>
        [dataName, username, createDate].some(member => member?.includes(text)),
    },
    filter: criteria(area, async () => (await allDataType()) ?? []),
    pages: ({ tab, conditions }) => filesOfClass(area, tab, asSent(conditions)),
    key: file => file.id,
    row: fileRow,
    standing: standingOf,
    open: file => fileMenu(file, area.manages && [setRights(file)]),
    actions: favouriteMark(area),
    corner: () => ({ label: '目录', run: () => switchTo(area.folders) }),
  })
  return screen
}
