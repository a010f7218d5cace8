import { context } from '@/core/context'
import { alert, once, showToastTop } from '@/core/feedback'
import type { DictItem } from '@/core/helpers'
import { http } from '@/core/http'
import { asList } from '@/core/locals'
import { sendFile } from '@/core/outbox'
import { photographUnits } from '../visit/checklist'
import type { NearbyTask } from './nearbyTasks'

/** Photographs a tower's units; the photos belong to the patrol that was current when the camera opened. */
export function taskPhotos() {
  const shoot = once(async (towerName: string, place: string) => {
    const { t } = await http<DictItem[]>({ method: 'post', url: '/xunshi/getPzlistForSimple', timeout: 120_000 })
    const items = asList(t)
    if (!items.length) return void showToastTop('没有需要拍照的部位')
    const shots = await photographUnits(items, unit => [`${towerName}(${unit.label})`, place])
    return shots.filter(shot => items.some(unit => String(unit.value) === shot.code))
  })

  async function paizhao({ towerName, opId }: NearbyTask, place?: string) {
    const shots = (await shoot(towerName, place ?? '')) ?? []
    const { id, office } = context.user
    const sent = shots.map(({ code, filePath }) =>
      sendFile({
        file: filePath,
        url: '/image/uploadImageForNewURL',
        owner: opId!,
        fields: { type: 'olvu', newPzFlag: 1, userid: id, groupid: office?.id, opid: opId, typeId: code },
      }),
    )
    const failed = (await Promise.allSettled(sent)).some(({ status }) => status === 'rejected')
    if (failed) await alert('巡视', '网络不稳定，请重新拍照!')
  }
  return { paizhao }
}
