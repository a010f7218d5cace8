import { ref } from 'vue'
import { once, toast } from '@/core/feedback'
import { back } from '@/core/screens'
import { handSignature } from '@/domain/approvals/signatures'
import { materialSave } from '@/domain/material/answers'
import { findMaterialByrId, type StoredLine } from '@/domain/material/requisitions'
import { keepEntered } from '@/kit/draft/keepEntered'
import { stepTaken } from '@/kit/draft/lookUps'
import { passes } from '@/kit/form/checks'
import { loadOnce } from '@/kit/load/loadOnce'
import { saveLySign } from './assumed'
import { issuedPage, signStatus } from './requests'

/** The applicant signs for what the store has issued; from then on he holds it. */
export function signLyDetailCtrl(id: string) {
  const lines = ref<StoredLine[]>([])
  const signature = ref('')
  const save = keepEntered({ signature }).saving({
    about: () => id,
    send: () => materialSave(saveLySign(id, signature.value)),
    entered: () => '', // drawn anew, it is the same signature
    lookUp: stepTaken({
      // whoever signs holds the material: a second signature would give it to two people
      asksFirst: true,
      from: () => signStatus.waiting,
      // without `by`: another may have signed for the applicant, and the list does not say who
      async now() {
        const page = await issuedPage()
        const record = 'rows' in page ? page.rows.find(row => row.id === id) : undefined
        return record && { record, at: record.signStatus }
      },
      leave: back,
    }),
  })
  return {
    lines,
    signature,
    state: loadOnce(async () => {
      const stored = await findMaterialByrId(id)
      lines.value = stored ?? []
      return !!stored
    }),
    async sign() {
      signature.value = (await handSignature('签收人签名', 'user')) || signature.value
    },
    save: once(async () => {
      if (!passes([[!signature.value, '签名不能为空！']], 'alert') || !(await save())) return
      toast('签收成功！', 'middle')
      back()
    }),
  }
}
