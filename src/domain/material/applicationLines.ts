import { context } from '@/core/context'
import { counted } from '@/kit/list'
import { storePage } from './answers'

/** The lines of a receipt come into the store, those of a requisition go out. */
const lists = {
  in: { name: 'getrkApplicationFormDetail', paging: counted(5, { first: 0 }) }, // the first page is number 0 here
  out: { name: 'getCkApplicationFormDetail', paging: counted(5) },
}
/** A page of an application's lines, with how much of each has come in or gone out. The server spells "Meterial". */
export const applicationLines = <R>(way: keyof typeof lists, rId: string, pageNo: number) =>
  storePage<R>(pageNo, {
    method: 'post',
    url: `/MeterialCKrecord/${lists[way].name}`,
    params: { 'updateBy.id': context.user.id, rId },
    timeout: pageNo === 1 ? 5000 : 15_000,
    paging: lists[way].paging,
  })
