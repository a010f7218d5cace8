import { context } from '@/core/context'
import { gotoDetailFile } from '@/core/downloads'
import { installation } from '@/core/installation'
import { switchTo } from '@/core/screens'
import type { LineRef } from '@/domain/towers/records'
import { countedPages } from '@/kit/list/countedPages'
import { pagedList } from '@/kit/list/pagedList'
import { viewPictures } from '@/kit/viewer/viewer'
import { mode } from '../applications/changes'

/** A drawing or document filed for a tower. */
export interface Drawing {
  /** With its extension, on the drawing server. */
  filePath: string
  fileName?: string
  createDate?: string
}
const extension = ({ filePath }: Drawing) => /\.[^.]*$/.exec(filePath)?.[0].toUpperCase() ?? ''
const isPicture = (row: Drawing) => ['.BMP', '.PNG', '.JPG', '.JPEG'].includes(extension(row))
const isDocument = (row: Drawing) => /^\.(PDF|DOCX?|XLSX?)$/.test(extension(row))
export const nameOf = ({ fileName, filePath }: Drawing) => fileName || filePath.split('/').pop()!

export function dsjTowerPhotoDataListCtrl(item: LineRef & { id: string }) {
  return {
    list: pagedList(
      countedPages<Drawing>('/towerTaiZhang/getTuZhiList', () => ({ towerId: item.id }), { timeout: 8000 }),
    ),
    async downloadFile(row: Drawing) {
      const { drawingServerUrl } = await installation()
      const filePath = `${drawingServerUrl || context.serverStaticUrl}/file/${row.filePath}`
      if (isPicture(row)) return viewPictures([filePath])
      return gotoDetailFile({ type: isDocument(row) ? '02' : '03', filePath, fileName: nameOf(row) })
    },
    backToTowerForm: () => switchTo('towerTaiZhangForm', { item_detail: { ...item, show: mode.view } }),
  }
}
