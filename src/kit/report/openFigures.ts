import { openPopup } from '@/core/feedback'
import { type Figures, latestFigures } from './figures'

const sheet = () => import('./FiguresSheet.vue')
/** What lies behind one row of a report, in a sheet over it. The sheet opens at once and says that it is loading. */
export async function openFigures(title: string, ask: () => Promise<Figures>) {
  const latest = latestFigures()
  const load = () => latest.load(ask)
  void openPopup(sheet, { title, latest, load })
  await load()
}
