/** What no server is known to speak; `docs/servers/` lists it. */
import { type Params } from '@/core/http'
import { serverPage } from '@/kit/list'

/** The dictionary of a review's results. */
export const reviewResults = 'WJ_SHJG'

export interface AssumedNewLine {
  id: string
  linename?: string
  lineName?: string
  createDate?: string
}
export interface AssumedDocument {
  fileName?: string
  filePath?: string
  linename?: string
  createName?: string
  createDate?: string
}
export interface AssumedDocumentRecord {
  userName?: string
  result?: string
  createDate?: string
}

export const filesOfLine = (line: AssumedNewLine, sjlx: string) =>
  serverPage<AssumedDocument>(1, {
    method: 'get',
    url: '/Wjcy/findwjlist',
    params: { lineId: line.id, sjlx },
    success: null,
  })

export const saveReview = (params: Params) => ({ method: 'post', url: '/Wjcy/savewjsh', params }) as const
