import { context, isProvincial } from '@/core/context'
import { saveSetting, setting } from '@/core/locals'
import { computed, ref } from 'vue'
import { myRecord } from './employee'
import { changePicture, pictureOf } from './picture'

export function myInfoCtrl() {
  const kvdCloudOverhaulUrl = ref(String(setting('kvd_cloud_overhaul_url') ?? ''))
  return {
    record: myRecord(),
    picture: computed(() => pictureOf(context.user)),
    changePicture: () => changePicture(isProvincial() ? '/avatar' : '/image/upload'),
    kvdCloudOverhaulUrl,
    /** The next request to the maintenance cloud goes to the new address, just as it was typed. */
    typed() {
      saveSetting('kvd_cloud_overhaul_url', kvdCloudOverhaulUrl.value)
    },
  }
}
