import { classificationOf } from '@/domain/classification/riskLibrary'
import { type SearchParams, serchKeysCtrl, server } from '@/domain/classification/serchKeys'

/** The server's library. In this edition device and part each have a text of their own; elsewhere they share one. */
export const serchKeysYJCtrl = (params: SearchParams) =>
  serchKeysCtrl(params, {
    ...server,
    title: '缺陷评估',
    keeps: true,
    keepsOverNone: true,
    classify: entry => ({
      ...classificationOf(entry),
      sdsb_value_str: entry.deviceName,
      sbbj_value_str: entry.partName,
    }),
  })
