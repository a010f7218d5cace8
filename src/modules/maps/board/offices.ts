import { computed, ref, shallowRef } from 'vue'
import { loading } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { getUnitId } from '@/core/roles'
import type { Staff } from '@/domain/maps/staff'
import { askedAhead } from '@/kit/load'
import { pickAmong } from '@/kit/pick/pickRows'
import { getUserPositonNums } from './board'
import type { boardStaff } from './staff'
import { leaderFlag } from './towers'

interface Office {
  id: string
  name: string
}

/** The office that the city's board is narrowed to, and how many of its staff are online and offline. */
export function officeFilter(staff: ReturnType<typeof boardStaff>, online: number) {
  const currentOffice = shallowRef<Office>()
  const inOffice = (...ids: (string | undefined)[]) => !currentOffice.value || ids.includes(currentOffice.value.id)

  const onlineNums = ref<number>()
  const offlinePerson = shallowRef<Staff[]>()
  const offlineNums = computed(
    () => offlinePerson.value?.filter(({ company }) => inOffice(company?.id, company?.officeId)).length,
  )
  /** Loads the staff who are offline, of whom only the number is shown. */
  async function initUser() {
    const answer = await getUserPositonNums<Staff[]>({ unitId: getUnitId(), leaderGroupFlag: leaderFlag() }, 80_000)
    if (!answer) return
    // an office may have been chosen meanwhile
    onlineNums.value ??= online
    offlinePerson.value = asList(answer.t)
  }

  const getChildrenList = askedAhead(async () =>
    asList(await httpBare<Office[]>({ method: 'get', url: '/map/getChildrenList', timeout: 30_000 })),
  )
  async function selectOffice() {
    const allOffices = { id: '', name: '全部' }
    const offices = await loading(getChildrenList).catch(() => [])
    const office = await pickAmong('请选择', [allOffices, ...offices], ({ name }) => name)
    if (!office) return
    currentOffice.value = office.id ? office : undefined
    onlineNums.value = staff.show(person => inOffice(person.companyId, person.deptId))
  }

  void initUser()
  /** Counts anew when the staff on the map has been renewed; `now` is how many are online in all. */
  function recount(now: number) {
    onlineNums.value = currentOffice.value ? staff.count() : now
    return initUser()
  }
  return { recount, currentOffice, onlineNums, offlineNums, selectOffice }
}
