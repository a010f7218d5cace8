import { ref } from 'vue'
import { once, toast } from '@/core/feedback'
import { back } from '@/core/screens'
import { handSignature } from '@/domain/approvals/signatures'
import { judgeSave } from '@/domain/material/answers'
import { booking } from '@/kit/draft/booking'
import { findMaterialByrId, type StoredLine } from '@/domain/material/requisitions'
import { passes } from '@/kit/form/checks'
import { guardUnsaved } from '@/kit/form/unsaved'
import { loadOnce } from '@/kit/load/loadOnce'
import { saveLySign } from './assumed'

/** The applicant signs for what the store has issued; from then on he holds it. */
export function signLyDetailCtrl(id: string) {
  const lines = ref<StoredLine[]>([])
  const signature = ref('')
  const book = booking()
  guardUnsaved(() => signature.value)
  return {
    lines,
    signature,
    state: loadOnce(async () => {
      const stored = await findMaterialByrId(id)
      lines.value = stored ?? []
      return !!stored
    }),
    sign: async () => void (signature.value = (await handSignature('签收人签名')) || signature.value),
    save: once(async () => {
      if (!passes([[!signature.value, '签名不能为空！']], 'alert')) return
      if (judgeSave(await book(saveLySign(id, signature.value))) !== 'saved') return
      toast('签收成功！', 'middle')
      back()
    }),
  }
}
