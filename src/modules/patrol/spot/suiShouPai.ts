import { daysFrom, formatDay } from '@/core/dates'
import { goto } from '@/core/screens'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { computed, ref } from 'vue'
import { plainDay, type SpotRecord, spotRecords } from './spotRecord'

/** The spot photos of one day, chosen on a strip of seven days that begins with today. */
export function suiShouPaiCtrl() {
  const first = ref(new Date())
  const chosen = ref(0)
  const days = computed(() =>
    Array.from({ length: 7 }, (_, index) => {
      const date = daysFrom(first.value, index)
      const key = plainDay(formatDay(date))
      return { key, weekday: '日一二三四五六'[date.getDay()], text: key.slice(5) }
    }),
  )
  const day = computed(() => days.value[chosen.value].key)

  const list = pagedList<SpotRecord>(async () => {
    return { rows: await spotRecords(day.value), more: false }
  })
  function loadData() {
    // another day's records must not pass for this one's
    Object.assign(list, { rows: [], loaded: false })
    return list.refresh()
  }
  function turn(by: number) {
    first.value = daysFrom(first.value, by)
    return loadData()
  }
  const mayChange = renewOnReturn(list)

  return {
    days,
    day,
    list,
    choose(index: number) {
      chosen.value = index
      return loadData()
    },
    /** A swipe to the right brings the week before. */
    TurnRight: () => turn(-7),
    TurnLeft: () => turn(7),
    add: (kind: 'Pic' | 'Voice' | 'Video') => (mayChange(), goto(`suiShouPaiForUpload${kind}`)),
    details: ({ id }: SpotRecord) => (mayChange(), goto('suiShouPaiDetails', { item: id })),
  }
}
