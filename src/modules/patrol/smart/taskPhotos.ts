import { alert, loading, once, showToastTop } from '@/core/feedback'
import { sendFile } from '@/core/outbox'
import { photographUnits } from '@/domain/visit/checklist'
import { unitCatalogue, unitPhoto, whyPhotosWait } from '@/domain/visit/requests'
import type { NearbyTask } from './nearbyTasks'

/** Photographs the units of the current tower, and sends the photos. */
export function taskPhotos() {
  const shoot = once(async (towerName: string, place: string) => {
    const items = await loading(unitCatalogue)
    if (!items) return void showToastTop('未获取到拍照部位，请稍后再试')
    if (!items.length) return void showToastTop('没有需要拍照的部位')
    const shots = await photographUnits(towerName, items, place)
    return shots.filter(shot => items.some(unit => String(unit.value) === shot.code))
  })

  async function paizhao(current: NearbyTask, place?: string) {
    // a copy: while the camera is open, a check-in or check-out may change the task
    const task = { ...current }
    const shots = (await shoot(task.towerName, place ?? '')) ?? []
    const photo = (code: string, filePath: string) => unitPhoto(task, code, filePath, { newPzFlag: 1 })
    // "unrefused": this request may answer without the photo's id, and has succeeded all the same
    const sent = shots.map(({ code, filePath }) => sendFile({ ...photo(code, filePath), accepted: 'unrefused' }))
    const failed = (await Promise.allSettled(sent)).some(({ status }) => status === 'rejected')
    if (failed) await alert('巡视', whyPhotosWait(task.opId!))
  }
  return { paizhao }
}
