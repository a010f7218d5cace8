import { context, forgetUser } from '@/core/context'
import { enterInto } from '@/kit/form/entries'
import { dayPlan } from '../../../../demo/dayplanpatrol/plans'
import { road, shot } from '../../../../test/roads'
import { planDayConfirmCtrl } from './planDayConfirm'

road('a flight plan is confirmed on site', {
  as: 'chenfei',
  open() {
    // a new start has nothing in memory
    const { user } = context
    forgetUser()
    context.user = user
    return planDayConfirmCtrl({ list: 'flightPlan', type: '2', item: { id: 'dp-8', name: '区段' } })
  },
  async fill({ draft }) {
    enterInto(draft.form.site, { weather: '晴天', windScale: '2级', isAffectFlight: '否', otherProblems: '无' })
    for (let slot = draft.photos.lacking(); slot; slot = draft.photos.lacking())
      await draft.photos.put(shot(), { slot })
  },
  async changes({ draft }) {
    if (draft.form.site.weather === '多云') return
    enterInto(draft.form.site, { weather: '多云' })
    await draft.photos.remove(draft.photos.photos.at(-1)!)
    await draft.photos.put(shot(), { slot: draft.photos.lacking() })
  },
  record: 'POST /flightTaskDay/saveTaskDayConfirm',
  overtakes: world => Object.assign(dayPlan(world, 'dp-8')!, { status: '1' }),
  beginsAnew: true,
  untold: 'POST /flightTaskDay/upload: nobody lists the photos of a confirmation',
})
