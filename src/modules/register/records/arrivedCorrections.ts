import { http } from '@/core/http'
import { draftsNamed, dropDraft } from '@/kit/draft/keptDraft'
import { said } from '@/kit/form/said'
import { isFresh } from '@/kit/photos/attachment'
import { detailOf, type Register, type RegisterRecord } from '../requests'
import { correctable } from '../rows'

/**
 * Corrections of defects whose answer got lost, and whose form has been closed since, with the client. If such a defect
 * has gone on to its review, its row no longer opens the form: what was sent would stay on the phone, count as not
 * uploaded, and come back over the record should that be returned once more.
 */
export async function dropArrivedCorrections(register: Register) {
  for (const { name, entries, attempts = [], photos = [] } of draftsNamed('register_defect_')) {
    const [, id] = name.split('_of_')
    const sent = attempts.at(-1)?.content?.entries
    if (!id || !sent || said(sent) !== said(entries) || photos.some(isFresh)) continue
    const { t } = await http<RegisterRecord | undefined>({ ...detailOf(register, id), quiet: true })
    const isKnown = t?.id === id && (t.defectStatus ?? '') !== ''
    if (isKnown && !correctable(t)) await dropDraft(name)
  }
}
