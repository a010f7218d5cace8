import { ref } from 'vue'
import { toast } from '@/core/feedback'
import { withoutTelling } from '@/core/http'
import { back } from '@/core/screens'
import { handSignature } from '@/domain/approvals/signatures'
import { materialSave } from '@/domain/material/answers'
import { findMaterialByrId, type StoredLine } from '@/domain/material/requisitions'
import { keepEntered, stepTaken } from '@/kit/saving'
import { allPages } from '@/kit/list'
import { passes, showsTheSame } from '@/kit/form'
import { loadOnce, orNothing } from '@/kit/load'
import { requisitionLines } from '../outbound/assumed'
import { saveLySign } from './assumed'
import { issuedPage, listedHoldings, mine, signStatus } from './requests'

/** A line as it is signed for. */
export interface IssuedLine extends StoredLine {
  /** What the store has issued: less than was granted (`pNum`) if the requisition was closed before the rest. */
  ckNum?: number
}
/** Asks how much the store has issued: of a line, by its id. Nothing where it does not say so of all. */
async function issuedAmounts(id: string) {
  const rows = (await orNothing(allPages(pageNo => requisitionLines(id, pageNo))))?.rows ?? []
  if (!rows.length || rows.some(row => !row.requisitionInfoId || row.ckNum === undefined)) return undefined
  // a line that comes from several storage areas stands there once for each
  const amounts = (lineId: string) => rows.filter(row => row.requisitionInfoId === lineId).map(row => Number(row.ckNum))
  return (lineId: string) => amounts(lineId).reduce((sum, amount) => sum + amount, 0)
}

/** What the user holds now. Nothing where the store does not say, of which nobody is told: he can sign all the same. */
async function held() {
  const holdings = await orNothing(withoutTelling(() => listedHoldings(mine())))
  return holdings?.rows?.map(({ id }) => id)
}

/** The applicant signs for what the store has issued; from then on he holds it. */
export function signLyDetailCtrl(id: string) {
  const lines = ref<IssuedLine[]>([])
  const signature = ref('')
  let amounts: Awaited<ReturnType<typeof issuedAmounts>>
  async function load() {
    const [stored, issued = amounts] = await Promise.all([findMaterialByrId(id), issuedAmounts(id)])
    amounts = issued
    lines.value = (stored ?? []).map(line => ({ ...line, ckNum: issued?.(line.id) }))
    return !!stored
  }
  /** What he has held right before he signed. */
  let heldBefore: Awaited<ReturnType<typeof held>>
  const save = keepEntered({ signature }).saving({
    isComplete: () => passes([[!signature.value, '签名不能为空！']], 'alert'),
    // the store may have issued more since: nobody signs for what he has not read
    async prepare() {
      heldBefore = await held()
      return showsTheSame(() => lines.value.map(({ id, ckNum }) => [id, ckNum]), load)
    },
    send: () => materialSave(saveLySign(id, signature.value), { success: '0' }),
    lookUp: stepTaken({
      // whoever signs holds the material: a second signature would give it to two people
      asksFirst: true,
      sent: () => heldBefore,
      from: () => signStatus.waiting,
      // without `by`: another may have signed for the applicant, and would hold the material
      async now(before) {
        const record = (await issuedPage()).rows?.find(row => row.id === id)
        const isOwn =
          record?.signStatus === signStatus.signed && !!before && (await held())?.some(one => !before.includes(one))
        return record && { record, at: record.signStatus, isOwn }
      },
    }),
    settled: () => toast('签收成功！', 'middle'),
    leave: back,
  })
  return {
    lines,
    signature,
    state: loadOnce(load),
    async sign() {
      signature.value = (await handSignature('签收人签名', 'user')) || signature.value
    },
    save,
  }
}
