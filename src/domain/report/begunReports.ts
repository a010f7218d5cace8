import { reactive } from 'vue'
import { draftsNamed, type recordDraft } from '@/kit/saving'
import { isAsideOf } from '@/kit/draft/keptDraft'
import { keepsFirst } from '@/kit/form'
import type { ReportTower } from './towerReport'

/** Each tower has a draft of its own, and so has the form that is opened without one. */
export const reportDraft = (form: string, item?: ReportTower) => `${form}_${item?.id ?? ''}`

type BegunTower = Pick<ReportTower, 'id'> & { towerName?: string }
type Draft<F extends object> = Pick<
  ReturnType<typeof recordDraft<F>>,
  'form' | 'resumed' | 'about' | 'keptAs' | 'open' | 'beginNext' | 'photos' | 'voices'
>
/**
 * The reports that were begun in this form for another tower, or opened in another way, and not sent. A form that opens
 * empty offers them: whoever has begun his at the tower looks for it on the home too. `ofTower` are members that the form
 * begins with for its tower.
 */
export function begunReports<F extends { tower?: BegunTower }>(
  form: string,
  draft: Draft<F>,
  item?: { id: string },
  ofTower?: readonly (keyof F & string)[],
) {
  // opened without a tower, the form has that of the draft from its entries alone
  keepsFirst(draft, 'tower', ofTower)
  const ownDraft = draft.keptAs()
  const drafts = draft.resumed ? [] : draftsNamed(reportDraft(form))
  const towerIn = ({ entries = [] }: (typeof drafts)[number]) =>
    entries.find(({ path }) => path[0] === 'tower')?.value as BegunTower | undefined
  const begun = reactive({
    rows: drafts.map(kept => ({ name: kept.name, towerName: towerIn(kept)?.towerName })),
    /** The tower of a report that has come back, where the form was opened for another one, or for none. */
    get otherTower() {
      const { tower } = draft.form
      return tower?.id === item?.id ? undefined : tower?.towerName
    },
    goOn(name: string) {
      draft.open(name)
      begun.rows = []
    },
    /**
     * For the form, when a report has gone out: begins the next one, with `takenOver` from it. A form that was opened at a
     * tower returns to that one after a report from elsewhere: the user stands here, and would report this tower's problem
     * at the other.
     */
    beginNext(takenOver?: Partial<F>) {
      draft.beginNext(takenOver)
      if (item && draft.keptAs() !== ownDraft && !isAsideOf(ownDraft, draft.keptAs())) draft.open(ownDraft)
    },
  })
  draft.about = () => begun.otherTower
  return begun
}
