/*
 * Lists the files of one tower and opens the one tapped. The ending of the path, not of the shown
 * name, decides how: pictures go to the viewer, everything else to gotoDetailFile under a name
 * that carries the ending.
 */
import { context } from '@/core/context'
import { gotoDetailFile } from '@/core/downloads'
import { installation } from '@/core/installation'
import { switchTo } from '@/core/screens'
import type { LineRef } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { counted, listScreen, serverPage } from '@/kit/list'
import { viewPictures } from '@/kit/viewer/viewer'
import { mode } from '../applications/changes'

/** A drawing or document filed for a tower. */
export interface Drawing {
  /** The path on the drawing server, with the extension. */
  filePath: string
  fileName?: string
  createDate?: string
}
/**
 * Upper case, so that "a/plan.pdf" and "a/plan.PDF" both give ".PDF" for the two tests below.
 */
const extension = ({ filePath }: Drawing) => /\.[^.]*$/.exec(filePath)?.[0].toUpperCase() ?? ''
const isPicture = (row: Drawing) => ['.BMP', '.PNG', '.JPG', '.JPEG'].includes(extension(row))
const isDocument = (row: Drawing) => /^\.(PDF|DOCX?|XLSX?)$/.test(extension(row))
/** The file's name with its ending, which tells the phone how to open it. The server may leave the ending out. */
function nameOf(row: Drawing) {
  // The slash is excluded so that a dot in a folder's name is not taken for an ending: "v1.2/plan"
  // has none.
  const [ending] = /\.[^./]*$/.exec(row.filePath) ?? ['']
  const name = row.fileName || row.filePath.split('/').pop()!
  // Compared without regard to case: "plan.pdf" stays as it is for a path ending in ".PDF", while
  // "plan" becomes "plan.PDF".
  return name.toUpperCase().endsWith(ending.toUpperCase()) ? name : name + ending
}

async function downloadFile(row: Drawing) {
  const { drawingServerUrl } = await installation()
  // A drawing server set for the installation goes before the general file server.
  const filePath = `${drawingServerUrl || context.serverStaticUrl}/file/${row.filePath}`
  if (isPicture(row)) return viewPictures([filePath])
  return gotoDetailFile({ type: isDocument(row) ? '02' : '03', filePath, fileName: nameOf(row) })
}

export const dsjTowerPhotoDataListCtrl = ({ item }: { item: LineRef & { id: string } }) =>
  listScreen<Drawing>({
    title: '杆塔图纸',
    corner: () => ({
      label: '台账',
      run: () => switchTo('towerTaiZhangForm', { item_detail: { ...item, show: mode.view } }),
    }),
    pages: ({ pageNo }) =>
      serverPage(pageNo, {
        method: 'post',
        url: '/towerTaiZhang/getTuZhiList',
        params: { towerId: item.id },
        timeout: 8000,
        success: '0',
        paging: counted(8),
      }),
    row: row => ({ title: nameOf(row), lines: [spokenTime(row.createDate)] }),
    open: downloadFile,
  })
