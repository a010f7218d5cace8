import { reactive } from 'vue'
import { switchToNamed } from '@/core/screens'
import { draftsNamed, openDraft, type recordDraft } from '@/kit/saving'
import { keepsFirst } from '@/kit/form'
import type { ReportTower } from './towerReport'

/** Each tower has a draft of its own, and so has the form that is opened without one. */
export const reportDraft = (form: string, item?: ReportTower) => `${form}_${item?.id ?? ''}`

type BegunTower = Pick<ReportTower, 'id'> & { towerName?: string }
type Draft<F extends object> = Pick<
  ReturnType<typeof recordDraft<F>>,
  'form' | 'resumed' | 'about' | 'photos' | 'voices'
>
/**
 * The reports that were begun in this form for another tower, or opened in another way, and not sent. A form that opens
 * empty offers them: whoever has begun his at the tower looks for it on the home too.
 */
export function begunReports<F extends { tower?: BegunTower }>(form: string, draft: Draft<F>, item?: { id: string }) {
  // by that a begun report is named, here and on the home
  keepsFirst(draft, 'tower')
  const begun = reactive({
    rows: (draft.resumed ? [] : draftsNamed(reportDraft(form))).map(({ name, entries = [], wayBack }) => {
      const tower = entries.find(({ path }) => path[0] === 'tower')?.value as BegunTower | undefined
      // its own form takes the place of this one
      return { name, towerName: tower?.towerName, goOn: () => openDraft({ name, wayBack }, switchToNamed) }
    }),
    /** The tower of a report that has come back, where the form was opened for another one, or for none. */
    get otherTower() {
      const { tower } = draft.form
      return tower?.id === item?.id ? undefined : tower?.towerName
    },
  })
  draft.about = () => begun.otherTower
  return begun
}
