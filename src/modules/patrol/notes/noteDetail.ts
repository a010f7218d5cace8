import { confirm } from '@/core/feedback'
import { ok } from '@/core/http'
import { asList } from '@/core/locals'
import { returnTo, whetherShown } from '@/core/screens'
import { loadOnce } from '@/kit/load'
import { storedVoices } from '@/kit/record/storedVoices'
import { reactive } from 'vue'
import { askNote, type QuickNote } from './requests'

/** Says why there is no note, and goes back to the list. */
export async function noNote(why?: string) {
  await confirm('提示信息', why || '未获取到随手记')
  returnTo('olvuScribblings')
}

/** A saved note with its files. */
export function noteDetailCtrl(id?: string) {
  const state = reactive({ note: {} as QuickNote })
  const voices = storedVoices()
  const here = whetherShown()
  const loading = loadOnce(async () => {
    const answer = await askNote(id)
    if (!ok(answer, '0') || !answer.t) {
      if (here()) void noNote(answer.flag)
      return false
    }
    state.note = answer.t
    voices.showFiles(asList(answer.t.whAudioRecorderList))
  })
  return { state, voices, loading }
}
