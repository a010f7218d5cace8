import { showToastTop } from '@/core/feedback'
import { ask } from '@/core/screens'
import { byUser } from '@/kit/form'
import type { Classification } from './riskLibrary'

interface SearchingForm {
  keys: string
  entity: Classification
}
interface Options {
  say?: (text: string) => unknown
  state?: 'serchKeys' | 'serchKeysYJ' | 'serchKeys_offline'
}
/** Opens the search with the words of a report, which is then classified by the entry that the user taps. */
export function keywordSearch(form: () => SearchingForm, { say = showToastTop, state = 'serchKeys' }: Options = {}) {
  return async () => {
    const keys = form().keys.trim()
    if (!keys) return void say('请输入关键字！')
    const entity = await ask(state, { keys, retyped: words => (byUser(form()).keys = words) })
    if (entity) byUser(form()).entity = entity
  }
}
/** One blank after the last word is enough to begin the next. */
export const deleteKg = (text: string) => text.replace(/ {2,}$/, ' ')
