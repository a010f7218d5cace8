import { ref } from 'vue'
import type { DictItem } from '@/core/dicts'
import { pick } from '@/core/feedback'
import type { Params } from '@/core/http'
import { forgetFailed, remindsOfFailed } from '@/domain/detection/failedLeft'
import type { KindCode } from '@/domain/detection/kinds'
import { type Brought, listScreen, type ListTable, type PageRequest, serverPage } from '@/kit/list'

/** A list of detection records: a list screen that can also sort, add and delete. */
export interface RecordList<R> extends Omit<ListTable<R>, 'pages' | 'corner' | 'buttons'> {
  /** The request for a page; `order` is the value of the chosen order. */
  request(conditions: Params, order: string): PageRequest<R>
  /** Asks for a page in another way than `serverPage`. */
  page?(pageNo: number, request: PageRequest<R>): Promise<Brought<R>>
  /** Its kind, where failed records are offered to the problem library. */
  code?: KindCode
  /** The orders that the server knows; the list opens in the first. */
  orders?: readonly DictItem[]
  add?(): unknown
  remove?: {
    /** Whether the rows of a page that came with this `flag` may be deleted; without it, all may. */
    offered?(flag?: string): boolean
    confirm?: readonly [title: string, text: string]
    /** Deletes the record and tells how that went; true when it is gone. Mostly `sendAndTell(...)`. */
    run(row: R): Promise<boolean>
    /** What follows, in place of loading the first page again. */
    after?(): unknown
  }
}

export function recordList<R extends { id: string }>(table: RecordList<R>) {
  const { request, page = serverPage, orders, add, remove, code, ...listTable } = table
  if (code) remindsOfFailed([code])
  const order = ref(orders?.[0])
  /** By the id of a row, the `flag` of the page that brought it. */
  const flags = new Map<string, string | undefined>()

  async function sort() {
    const chosen = await pick('排序', orders!, ({ label }) => label)
    if (chosen) order.value = chosen
    return !!chosen
  }
  /** True when the list has to be loaded again. */
  async function deleteRow(row: R) {
    if (!(await remove!.run(row))) return false
    if (code) forgetFailed(code, row.id)
    await remove!.after?.()
    return !remove!.after
  }

  return listScreen<R>({
    ...listTable,
    pages({ pageNo, conditions }) {
      const asked = request(conditions, order.value?.value ?? '')
      return page(pageNo, {
        ...asked,
        took(answer, rows) {
          for (const { id } of rows) flags.set(id, answer.flag)
          asked.took?.(answer, rows)
        },
      })
    },
    corner: () => orders && { label: '排序', run: sort, after: 'reload' },
    actions: (row, tab) => [
      ...(listTable.actions?.(row, tab) ?? []),
      remove &&
        (remove.offered?.(flags.get(row.id)) ?? true) && {
          label: '删除',
          look: 'danger',
          confirm: remove.confirm ?? ['温馨提示', '确认删除该记录吗?'],
          run: () => deleteRow(row),
          after: 'reload',
        },
    ],
    buttons: () => [add && { label: '新增', look: 'main', icon: 'plus', run: add }],
  })
}
