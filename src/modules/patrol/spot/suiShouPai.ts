import { context } from '@/core/context'
import { daysFrom, formatDay } from '@/core/dates'
import { http } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { pagedList } from '@/kit/list/pagedList'
import { renewOnReturn } from '@/kit/list/renewOnReturn'
import { computed, ref } from 'vue'
import type { SpotRecord } from './spotRecord'

/** The server wants the days without leading zeros. */
const plainDay = (date: Date) => formatDay(date).replace(/-0/g, '-')

/** The spot photos of one day, chosen on a strip of seven days that begins with today. */
export function suiShouPaiCtrl() {
  const first = ref(new Date())
  const chosen = ref(0)
  const days = computed(() =>
    Array.from({ length: 7 }, (_, index) => {
      const date = daysFrom(first.value, index)
      return { key: plainDay(date), weekday: '日一二三四五六'[date.getDay()], text: plainDay(date).slice(5) }
    }),
  )
  const day = computed(() => days.value[chosen.value].key)

  const list = pagedList<SpotRecord>(async () => {
    const params = { patTimeStr: day.value, patUser: context.user.id }
    const answer = await http<SpotRecord[]>({ method: 'post', url: '/pat/findListForOlvuPatRecode', params })
    return { rows: asList(answer.t), more: false }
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
  const open = (state: string, item?: string) => (mayChange(), goto(state, { item }))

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
    add: (kind: 'Pic' | 'Voice' | 'Video') => open(`suiShouPaiForUpload${kind}`),
    details: ({ id }: SpotRecord) => open('suiShouPaiDetails', id),
  }
}
