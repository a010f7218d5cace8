import { ref, shallowRef } from 'vue'
import { context } from '@/core/context'
import { alert, once } from '@/core/feedback'
import { closeSaved, materialRows, materialSave } from '@/domain/material/answers'
import { byId, keepEntered } from '@/kit/saving'
import { passes } from '@/kit/form'
import { rowsWith } from '@/kit/list'
import { unlessLost } from '@/kit/load'
import { saveWxJl } from './assumed'
import { registeredRepairs, type Repair, scanRepair, unregisteredRepairs } from './repairs'

/** One repair, registered or still to be registered. If the screen opens without an item, the user scans one. */
export function wxjlCtrl(opened?: Repair) {
  const item = shallowRef(opened)
  const mcontent = ref('')
  const kept = keepEntered({ item, mcontent })
  /** Whether the item still waits for its registration; nothing where the server does not say. */
  async function waits(repair = item.value?.id) {
    return (await unlessLost(materialRows<Repair>(unregisteredRepairs())))?.rows?.some(({ id }) => id === repair)
  }
  const save = kept.saving({
    isComplete: () => passes([[!mcontent.value.trim(), '请填写维修内容！']], 'alert'),
    // a repair can be scanned, or chosen from a list
    single: !!opened,
    about: () => item.value?.id,
    /** A colleague may have registered it since: this would replace what he has written. */
    prepare: async () => (await waits()) !== false || void alert('提示', '该物资的维修已登记，请勿重复登记。'),
    send() {
      const json = { ...item.value, mUser: context.user.id, mcontent: mcontent.value }
      return materialSave({ method: 'post', url: saveWxJl, json }, { success: '0' })
    },
    lookUp: byId(
      async id => {
        // the user may have registered an earlier repair of the same item
        if (await waits(id)) return { rows: [] }
        return rowsWith(await materialRows<Repair>(registeredRepairs()), { id })
      },
      () => item.value?.id,
    ),
    settled: closeSaved,
  })
  return {
    item,
    mcontent,
    scan: once(async () => {
      item.value = (await scanRepair()) || item.value
      // a scan alone is soon done again. What was written before it is not
      if (!mcontent.value.trim()) kept.saved()
    }),
    save,
  }
}
