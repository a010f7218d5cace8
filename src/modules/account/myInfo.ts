import { context, isProvincial } from '@/core/context'
import { saveSetting, setting } from '@/core/locals'
import { computed, ref } from 'vue'
import { myRecord } from './employee'
import { changePicture, pictureOf } from './picture'

export function myInfoCtrl() {
  const kvdCloudOverhaulUrl = ref(String(setting('kvd_cloud_overhaul_url') ?? ''))
  /** True while the address is typed: the page then leaves room for the keyboard. */
  const typing = ref(false)
  return {
    record: myRecord(),
    picture: computed(() => pictureOf(context.user)),
    changePicture: () => changePicture(isProvincial() ? '/avatar' : '/image/upload'),
    kvdCloudOverhaulUrl,
    typing,
    /** The next request to the maintenance cloud goes to the new address, just as it was typed. */
    typed() {
      typing.value = false
      saveSetting('kvd_cloud_overhaul_url', kvdCloudOverhaulUrl.value)
    },
  }
}
