import { context } from '@/core/context'
import { downloadBaseData } from '@/domain/baseData/baseData'
import {
  downloadDayPlan,
  downloadDroneParameters,
  downloadFaults,
  downloadTowerGroups,
  downloadTowers,
} from '@/modules/offline/downloads/requests'
import { refreshTasks } from '@/modules/offline/offlineData'
import { dayPlan, isFlown, listedPlan } from '../demo/dayplanpatrol/plans'
import { client } from './client'

/**
 * Fills the phone of whoever is signed in from the demo, as the download screens do:
 *
 *     signIn('liwei')
 *     await Promise.all([download.towers(), download.baseData(), download.dayPlan('dp-1')])
 */
export const download = {
  towers: (group = context.user.office!.id) => downloadTowers(group),
  baseData: () => downloadBaseData(),
  towerGroups: () => downloadTowerGroups(),
  tasks: () => refreshTasks(),
  faults: () => downloadFaults(),
  droneParameters: () => downloadDroneParameters(),
  dayPlan(id: string) {
    const plan = dayPlan(client.world, id)!
    return downloadDayPlan(isFlown(plan) ? '2' : '1', listedPlan(client.world, plan))
  },
}
