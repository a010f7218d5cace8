import { loading, openPopup } from '@/core/feedback'
import { http } from '@/core/http'
import { type DangerRecord, kindName, isAccepted, uriText } from '@/domain/danger/dangerRecord'
import { corrected } from '@/domain/danger/events'
import { shareCard } from '@/plugins/share'
import type { Texts } from './reviewKind'

interface Options {
  max?: number
  /** Reads the record again. */
  renew?: () => unknown
}
/**
 * Lets the user correct the description of a record. If that fails, the sheet opens again with his text, which `texts`
 * has until then. `inDoubt`: an earlier try got no answer.
 */
export async function showPopup(
  record: DangerRecord,
  texts: Pick<Texts, 'description'>,
  options: Options = {},
  inDoubt = false,
): Promise<void> {
  const props = {
    text: texts.description ?? record.recordRemarks ?? '',
    max: options.max ?? Infinity,
    onTyped: (typed: string) => void (texts.description = typed),
  }
  const text = await openPopup<string>(() => import('./DescriptionSheet.vue'), props)
  if (!text) {
    texts.description = undefined
    // he gives up a correction that may have arrived: the page must not go on showing the earlier text
    if (inDoubt) await options.renew?.()
    return
  }
  const params = { id: record.id, recordRemarks: uriText(text) }
  const save = () => http({ method: 'get', url: '/danger/updateRecordRemarks', params })
  const saved = await loading(save).then(isAccepted, () => undefined)
  texts.description = saved ? undefined : text
  if (!saved) return showPopup(record, texts, options, inDoubt || saved === undefined)
  record.recordRemarks = text
  corrected.tell(record.id)
}

/** Sends a card of the record to a chat app: its first photo, and in words what and where it is. */
export function share(record: DangerRecord, picture = '') {
  const text = [
    `${record.unitName ?? ''}:${record.empName ?? ''}`,
    `发现日期:${(record.recordStartTimeStr ?? '').slice(0, 10)}`,
    `描述:${record.recordRemarks ?? ''}`,
  ].join('\n')
  return shareCard('0', picture, `${kindName(record.dangerRecordType)}-${record.towerName ?? ''}`, text, picture)
}
