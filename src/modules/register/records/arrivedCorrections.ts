import { http } from '@/core/http'
import { dropArrived } from '@/kit/draft/keptDraft'
import { said } from '@/kit/form/said'
import { detailOf, type Register, type RegisterRecord } from '../requests'
import { correctable } from '../rows'

/** Corrections of defects that have gone on to their review: they would come back over the record once it is returned. */
export const dropArrivedCorrections = (register: Register) =>
  dropArrived('register_defect_', async ({ name, entries, attempts = [] }) => {
    const [, id] = name.split('_of_')
    const sent = (attempts.at(-1)?.content as { entries?: unknown } | undefined)?.entries
    if (!id || !sent || said(sent) !== said(entries)) return false
    const { t } = await http<RegisterRecord | undefined>({ ...detailOf(register, id), quiet: true })
    return t?.id === id && (t.defectStatus ?? '') !== '' && !correctable(t)
  })
