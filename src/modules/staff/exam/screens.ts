import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  exam: screen(() => import('./exam.vue')),
  examdetail: screen(() => import('./examdetail.vue')),
  exampaper: screen(() => import('./exampaper.vue')),
  submit: screen(() => import('./submit.vue')),
  exercise: screen(() => import('./exercise.vue')),
  zhuanxiang: screen(() => import('./zhuanxiang.vue')),
  myshoucang: screen(() => import('./myshoucang.vue')),
  examexercise: screen(() => import('./examexercise.vue')),
  score: listState(() => import('./examLists'), 'ScoreCtrl'),
  paperdetail: screen(() => import('./paperdetail.vue')),
  task: screen(() => import('./task.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
