import { ref } from 'vue'
import { httpBare } from '@/core/http'
import { loadOnce } from '@/kit/load'
import type { DayTask } from './requests'

/** What is guarded against, and how; `simpleTheme` is rich text. */
interface Theme {
  themeName?: string
  simpleTheme?: string
  planStart?: string
  planEnd?: string
}

export function taskDetailCtrl({ dayTaskItem }: { dayTaskItem: DayTask }) {
  const theme = ref<Theme>({})
  const open = ref(false)
  const state = loadOnce(async () => {
    const params = { id: dayTaskItem.themeId }
    const answer = await httpBare<Theme | ''>({ method: 'get', url: '/dunshou/getDuanDianThemeInfo', params })
    if (!answer || !(answer.themeName || answer.simpleTheme)) return false
    const day = (time?: string) => String(time ?? '').slice(0, 10)
    theme.value = { ...answer, planStart: day(answer.planStart), planEnd: day(answer.planEnd) }
  })
  function getMore() {
    open.value = !open.value
  }
  return { state, theme, open, getMore }
}
