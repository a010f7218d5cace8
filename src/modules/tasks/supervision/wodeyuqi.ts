/*
 * Lists page by page the overdue towers that the server finds for the signed-in user in the month
 * of the strip. One controller serves both kinds of task: xunshiDalei goes into the request and
 * also decides the title and the selected entry of the menu below.
 */
import { context } from '@/core/context'
import { getPosition } from '@/core/position'
import { placeOf, travelSheet } from '@/domain/towers/navigation'
import { patrolKindOf, type PatrolEntry } from '@/domain/towers/patrolEntry'
import { monthStrip } from '@/kit/dates/monthStrip'
import { listScreen, serverPage } from '@/kit/list'
import { menuOfBottom_yjCtrl } from './menuOfBottom_yj'

export interface OverdueParams {
  /** 1 of periodic tasks, 2 of special ones. */
  xunshiDalei: 1 | 2
}

/** The towers of the user's tasks of a month that were not patrolled in time. */
export function wodeyuqiCtrl({ xunshiDalei }: OverdueParams) {
  const period = monthStrip(undefined, { remembersTap: true })
  return listScreen<PatrolEntry>({
    title: xunshiDalei === 1 ? '周期巡视逾期' : '特殊巡视逾期',
    period,
    async pages({ pageNo }) {
      // Read before the wait for the position, so that turning the strip meanwhile cannot change
      // the month of a request already begun.
      const yuefen = period.yearMonth
      const { lontitude: longitudeBaidu, latitude: latitudeBaidu } = await getPosition({ approximate: true })
      const params = { opuserid: context.user.id, longitudeBaidu, latitudeBaidu, yuefen, xunshiDalei }
      return serverPage(pageNo, { method: 'post', url: '/task/getWoDeYuQi', params, success: '0' })
    },
    row: tower => ({ title: tower.towerName, right: tower.distance, tone: 'main', lines: [patrolKindOf(tower)] }),
    actions: tower => [
      { label: '导航', look: 'aside', run: async () => travelSheet(await placeOf(tower), tower.towerName) },
    ],
    strip: menuOfBottom_yjCtrl(xunshiDalei === 1 ? 'zhouqi' : 'teshu'),
  })
}
