import { classificationOf } from '@/domain/classification/riskLibrary'
import { type Searched, server } from '@/domain/classification/serchKeys'

/** The server's library, as this edition takes it: a component's kind and the position on it are two levels. */
export const defectLibrary: Searched = {
  ...server,
  keeps: true,
  keepsOverNone: true,
  classify: entry => ({ ...classificationOf(entry), sdsb_value_str: entry.deviceName, sbbj_value_str: entry.partName }),
}
