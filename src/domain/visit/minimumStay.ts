import { readDate } from '@/core/dates'
import { companyConfig } from '@/domain/baseData/baseData'
import { computed, type MaybeRefOrGetter, onScopeDispose, reactive, ref, toValue, watch } from 'vue'

/** Day plans of types "5" and "6" patrol the corridor, those of "1" and "4" the tower's body. */
export const isCorridorPlan = (planType?: string | number) => ['5', '6'].includes(String(planType))
export const isTowerBodyPlan = (planType?: string | number) => ['1', '4'].includes(String(planType))

/** The seconds that the company wants its people to stay at a tower of such a plan; 0 where it has set none. */
export async function configuredStay(planType?: string | number) {
  const minutes = await companyConfig(isCorridorPlan(planType) ? 'qiantui_langdao_show_time' : 'qiantui_show_time')
  return Math.max(0, Number(minutes) || 0) * 60
}

/**
 * What is left of the stay that began with the check-in at `since` ("yyyy-MM-dd HH:mm:ss"). It is read off the clock,
 * so it goes on under other screens, in the pocket and over a restart. `StayLeft.vue` shows it.
 */
export function minimumStay(since: MaybeRefOrGetter<string | undefined>, seconds: MaybeRefOrGetter<number>) {
  const left = ref(0)
  let began = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  function count() {
    clearTimeout(timer)
    // a check-in time that lies ahead of this phone's clock counts from now
    began = Math.min(began, Date.now())
    const msLeft = began ? began + toValue(seconds) * 1000 - Date.now() : 0
    left.value = Math.max(0, Math.ceil(msLeft / 1000))
    // again when the next whole second is over
    if (left.value) timer = setTimeout(count, msLeft % 1000 || 1000)
  }
  function begin(time?: string) {
    began = readDate(time)?.getTime() ?? 0
    count()
  }
  watch(() => toValue(since), begin, { immediate: true, flush: 'sync' })
  watch(() => toValue(seconds), count, { flush: 'sync' })
  onScopeDispose(() => clearTimeout(timer))

  const text = computed(() => (left.value ? `距离签退还有${Math.floor(left.value / 60)}分${left.value % 60}秒` : ''))
  return reactive({ left, text })
}
export type MinimumStay = ReturnType<typeof minimumStay>
