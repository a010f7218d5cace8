import { shallowRef } from 'vue'
import { loadOnce } from '@/kit/load'
import { onPhone, photoList } from '@/kit/photos'
import { phoneStore } from './phoneStore'
import type { FaultOrder, Patrol } from './records'
import { serverStore } from './serverStore'

export interface FaultParams {
  item: FaultOrder
  /** The order was downloaded, and its search lies in the phone's database. */
  offline?: boolean
}
export const storeOf = ({ item, offline }: FaultParams) => (offline ? phoneStore : serverStore)(item)

export function faultPatrolDetailCtrl(params: FaultParams) {
  const patrol = shallowRef<Patrol>()
  const photos = photoList({ to: onPhone(), caption: index => patrol.value?.photos[index]?.name ?? '' })
  const state = loadOnce(async () => {
    patrol.value = await storeOf(params).load()
    await photos.showStored(patrol.value.photos)
  })
  return { patrol, photos, state }
}
