import { context } from '@/core/context'
import { showToastTop } from '@/core/feedback'
import { goto, onShown } from '@/core/screens'
import type { Classification } from './riskLibrary'

/** What a report hands to the search, and gets back: its classification, the search words, and its description. */
type DangerEntity = Classification & { keys?: string; recordRemarks?: string }
declare module '@/core/context' {
  interface Context {
    dangerEntity?: DangerEntity
  }
}

interface SearchingForm {
  keys: string
  recordRemarks: string
  entity: Classification
}
/** The way of a report to the search and back: it leaves with its words, and returns classified. */
export function keywordSearch(form: () => SearchingForm, { say = showToastTop as (text: string) => unknown } = {}) {
  let away = false
  onShown(() => {
    const found = context.dangerEntity
    // what another form has left behind does not belong here
    if (!away || !found) return
    away = false
    context.dangerEntity = undefined
    const { keys = '', recordRemarks = '', ...entity } = found
    Object.assign(form(), { keys, recordRemarks, entity })
  })
  return () => {
    const { keys, entity, recordRemarks } = form()
    if (!keys.trim()) return say('请输入关键字！')
    away = true
    context.dangerEntity = { ...entity, keys: keys.trim(), recordRemarks }
    goto('serchKeys')
  }
}
/** One blank after the last word is enough to begin the next. */
export const deleteKg = (text: string) => text.replace(/ {2,}$/, ' ')
