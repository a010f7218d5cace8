import { context } from '@/core/context'
import { onShown, switchTo } from '@/core/screens'
import type { Strip } from '@/kit/screen/strip'

declare module '@/core/context' {
  interface Context {
    /** The page that is open, where a strip at the bottom leads to several. */
    currentHtml?: string
  }
}
type Hub = 'exam' | 'exercise' | 'task'
const hubs = [
  { key: 'exam', label: '考试', icon: 'edit' },
  { key: 'exercise', label: '练习', icon: 'records-o' },
  { key: 'task', label: '本周任务', icon: 'calendar-o' },
] as const

/** Leads from one of the exam's three starting points to the others. */
export function hubStrip(here: Hub): Strip {
  function noteOpenPage() {
    context.currentHtml = here
  }
  noteOpenPage()
  onShown(noteOpenPage)
  return { tabs: hubs, selected: here, tap: hub => hub !== here && switchTo(hub as Hub) }
}
