import { computed, reactive, ref } from 'vue'
import { context } from '@/core/context'
import { type Answer, httpBare, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { getUnitId } from '@/core/roles'
import type { Staff } from '@/domain/maps/staff'
import { contains, pagedList } from '@/kit/list'
import { onServer } from '@/kit/record/storedFiles'
import { leaderFlag } from './towers'

declare module '@/core/context' {
  interface Context {
    /** Which of the staff categories the board's lists were last narrowed to. */
    shudiParams_map_indexs?: number
  }
}
const categories = [
  { text: '全部', type: -1 },
  { text: '专业', type: 0 },
  { text: '属地', type: 1 },
  { text: '群众', type: 2 },
]

/** The staff that is online or offline. The user narrows it to a category or to a name: the last choice counts. */
export function staffList(type: string, deptIdTemp?: string) {
  const hasCategories = ref(false)
  const shudiParams_map = computed(() => categories[context.shudiParams_map_indexs ?? 0])
  const searched = ref<string>()

  const datas_onoffline = pagedList<Staff>(async () => {
    const params = { type, unitId: getUnitId(), deptIdTemp, leaderGroupFlag: leaderFlag() }
    const request = { method: 'get', url: '/map/chooseuser', params, timeout: 3_000_000 } as const
    const answer = await httpBare<Answer<Staff[]> & { params?: string }>(request)
    if (!ok(answer, '0')) return
    if (String(answer.params) === '1') hasCategories.value = true
    return asList(answer.t).map(person => ({ ...person, photo: onServer(person.photo) }))
  })
  function listed({ empName, userType }: Staff) {
    if (searched.value !== undefined) return contains(empName, searched.value)
    // a category that was chosen earlier does not count where there is no button to change it
    const wanted = hasCategories.value ? shudiParams_map.value.type : -1
    return wanted < 0 || String(userType) === String(wanted)
  }

  return reactive({
    datas_onoffline,
    lists_onoffline: computed(() => datas_onoffline.rows.filter(listed)),
    hasCategories,
    shudiParams_map,
    changeOfficeType() {
      context.shudiParams_map_indexs = ((context.shudiParams_map_indexs ?? 0) + 1) % categories.length
      searched.value = undefined
    },
    /** Searches for a name. */
    inspection(text: string) {
      searched.value = text.trim()
    },
  })
}
export type StaffList = ReturnType<typeof staffList>
