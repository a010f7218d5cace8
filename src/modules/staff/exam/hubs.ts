declare module '@/core/context' {
  interface Context {
    /** The page that is open, where a strip at the bottom leads to several. */
    currentHtml?: string
  }
}
export type Hub = 'exam' | 'exercise' | 'task'
export const hubs = [
  { key: 'exam', label: '考试', icon: 'edit' },
  { key: 'exercise', label: '练习', icon: 'records-o' },
  { key: 'task', label: '本周任务', icon: 'calendar-o' },
] as const
