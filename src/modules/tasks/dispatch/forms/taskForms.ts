import type { PublishedTask } from '../requests'
import { taskForm } from './taskForm'
import { type LinesItem, periodic, type PeriodicItem, special, supervision, type SupervisionItem } from './taskRules'
import { type ChangeForm, changeRules } from './xiugairenwu'

// The controllers of the states that `TaskPage.vue` draws.

export const renwuxiadaCtrl = ({ item }: { item: PeriodicItem }) => taskForm(periodic(item))
export const renwuxiadaForTeShuCtrl = ({ item, type_teshu }: { item: LinesItem; type_teshu: 1 | 2 }) =>
  taskForm(special(item, type_teshu))
export const renwuxiadaForTeShuJianChaCtrl = ({ item }: { item: SupervisionItem }) => taskForm(supervision(item))
export const xiugairenwuCtrl = ({ item, form }: { item: PublishedTask; form: ChangeForm }) =>
  taskForm(changeRules(item, form))
