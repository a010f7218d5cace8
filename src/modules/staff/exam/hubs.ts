declare module '@/core/context' {
  interface Context {
    /** The page of a strip of pages that is shown. */
    currentHtml?: string
  }
}
export type Hub = 'exam' | 'exercise' | 'task'
export const hubs = [
  { key: 'exam', label: '考试', icon: 'edit' },
  { key: 'exercise', label: '练习', icon: 'records-o' },
  { key: 'task', label: '本周任务', icon: 'calendar-o' },
] as const
