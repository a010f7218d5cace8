import { shallowRef } from 'vue'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load'
import type { Device } from '../devices'
import type { Picture } from './pictureList'

/** One device with its pictures. */
export function transPictureDetailCtrl(equipid: string) {
  const device = shallowRef<Partial<Device>>({})
  const pictures = shallowRef<Picture[]>([])
  const state = loadOnce(async () => {
    const request = { method: 'get', url: '/trans/transPictureDetail', params: { equipid } } as const
    const answer = await http<{ transmission?: Device; list?: Picture[] } | undefined>(request)
    device.value = answer.t?.transmission ?? {}
    pictures.value = asList(answer.t?.list)
    return ok(answer, 1)
  })
  return { state, device, pictures }
}
