import { context } from '@/core/context'
import { counted, serverPage } from '@/kit/list/serverPage'
import { type ApplicationLine, ckRecord } from './requests'

/** A line as the detail lists it; `ckNum` is how much of it has been issued. */
export interface ListedLine extends ApplicationLine {
  ckNum?: number | string
  materialName?: string
  specification?: string
  areaName?: string
}
/** Asks for the outbound records of an application. That these have the members of `ListedLine` is assumed. */
export const applicationLines = (rId: string, pageNo: number) =>
  serverPage<ListedLine>(pageNo, {
    ...ckRecord('getCkApplicationFormDetail', { 'updateBy.id': context.user.id, rId }),
    success: '0',
    none: '1',
    paging: counted(5),
  })
