import { RequestFailed } from '@/core/http'
import type { Page, Refusal } from './pagedList'

/** Looks through the pages of a list for a row. Fails when the server refuses one: then nobody can say. */
export async function findRow<R>(
  pages: (pageNo: number) => Promise<Page<R> | Refusal>,
  matches: (row: R) => boolean,
): Promise<R | undefined> {
  for (let pageNo = 1; ; pageNo++) {
    const page = await pages(pageNo)
    if ('refused' in page) throw new RequestFailed('', 200, page.refused)
    const row = page.rows.find(matches)
    if (row || !page.more) return row
  }
}
