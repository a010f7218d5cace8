import { applicationLines } from '@/domain/material/applicationLines'
import type { ApplicationLine } from './requests'

/** A line as the detail lists it; `ckNum` is how much of it has been issued. */
export interface ListedLine extends ApplicationLine {
  ckNum?: number | string
  materialName?: string
  specification?: string
  areaName?: string
}
/** That the lines of a requisition have the members of `ListedLine` is assumed. */
export const requisitionLines = (rId: string, pageNo: number) => applicationLines<ListedLine>('out', rId, pageNo)
