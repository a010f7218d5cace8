import { reactive } from 'vue'
import { qavdb } from '@/core/database'
import { loading, openPopup } from '@/core/feedback'
import { unexpected } from '@/core/unexpected'
import { type Track, tracks } from '@/domain/local/tracks'
import { orNothing } from '@/kit/load'
import { track } from '@/plugins/track'
import { addressedPosition, obeyed } from './service'

export type StopForm = Record<'name' | 'start_addr' | 'end_addr' | 'trend' | 'describe', string>

/** Asks for the name of a track, and ends it. `confirmed` runs when the user agrees. Returns true when it has ended. */
export async function stopTrack({ id, target_tower_name = '', start_addr = '' }: Track, confirmed?: () => void) {
  // without a fix, as in a building, the user names the end himself: the track must not go on for want of one
  const { addr = '' } = (await orNothing(loading(addressedPosition))) ?? {}
  const preset = { name: target_tower_name, start_addr, end_addr: addr }
  const form: StopForm = reactive({ ...preset, trend: '1', describe: '' })
  if (!(await openPopup(() => import('./StopSheet.vue'), { form }))) return false
  confirmed?.()
  /** If the user has emptied a field, its preset text counts. */
  const filled = (key: keyof typeof preset) => (form[key].trim() ? form[key] : preset[key])
  const end = {
    traceId: id,
    name: filled('name'),
    start_addr: filled('start_addr'),
    end_addr: filled('end_addr'),
    describe: form.describe,
  }
  if (!(await obeyed('采集轨迹', () => track.stop(end)))) return false
  // only now, as the service writes a trend of its own when it stops
  await qavdb.transaction([tracks.update({ id }, { public_flag: form.trend })]).catch(unexpected)
  return true
}
