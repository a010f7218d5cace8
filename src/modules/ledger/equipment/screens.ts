import { screen, type ScreenTable } from '@/core/screens'
import { kinds } from './kinds'

export const screens: ScreenTable = {
  BaseChangeList: screen(() => import('./baseChangeList.vue')),
}
for (const kind of Object.values(kinds)) {
  screens[kind.list] = screen(() => import('./equipmentList.vue'), { kind })
  screens[kind.form] = screen(() => import('./equipmentForm.vue'), { kind })
}
