import { alert, toast } from '@/core/feedback'
import { http, tellFailed } from '@/core/http'
import { hasStored, refusalText } from '@/core/refusals'
import { ask } from '@/core/screens'
import { materialPage } from '@/domain/material/answers'
import { byId, inDoubt, saving } from '@/kit/saving'
import { allPages, changeRows, type Page, type Refusal } from '@/kit/list'
import type { Signing } from '@/kit/signature/signing'
import type { Paper } from './papers'
import { listRequest, ofUser, saveRequest, scrapPage } from './requests'

/** Saved applications that still wait for their applicant's signature. */
interface Unsigned {
  /** The screen on which they are signed. */
  state: 'jcsqSign' | 'bfglSign'
  title: string
  /** A page of their list. */
  page: (pageNo: number) => Promise<Page<Paper> | Refusal>
  /** The name of the request that saves the signature. */
  save: string
}
export const unsignedRepairs: Unsigned = {
  state: 'jcsqSign',
  title: '维修申请人签名',
  page: pageNo => materialPage<Paper>(pageNo, listRequest('wxglDqmList', ofUser())),
  save: 'saveWzWxSignaturePicApp',
}
export const unsignedScraps: Unsigned = {
  state: 'bfglSign',
  title: '报废申请签名',
  page: pageNo => scrapPage(pageNo, 'bfglDqmList', 3),
  save: 'saveWzBfSignaturePicApp',
}

/** For a list of them. After a lost answer an application counts as signed if it has left the list of the unsigned ones. */
export function savedSigning({ state, title, page, save }: Unsigned) {
  const sign = saving({
    wait: '签名提交中,请稍候...',
    keptAs: save,
    about: id => id,
    async send(id: string, base64Str: string) {
      const answer = await http({ ...saveRequest(save, { id, base64Str }), quiet: true })
      return hasStored(answer, '0', true) || void alert('签名失败！', refusalText(answer))
    },
    lookUp: byId(
      async id => {
        const waiting = await allPages(page, paper => paper.id === id)
        return changeRows(waiting, rows => (rows.some(paper => paper.id === id) ? [] : [id]))
      },
      (id: string) => id,
    ),
    settled: () => toast('签名成功！', 'middle'),
  })
  const signing = (id: string) =>
    ({
      title,
      whose: 'user',
      empty: () => alert('提示', '签名不可为空！'),
      async store(base64Str: string) {
        const isSigned = await sign(id, base64Str).catch(failure =>
          tellFailed(failure, () => alert('保存签名失败！', '')),
        )
        // where nobody knows whether it has arrived, the list below asks about it
        const isInDoubt = inDoubt(save).some(({ attempt }) => attempt.args[0] === id)
        return isSigned || isInDoubt ? base64Str : undefined
      },
    }) satisfies Signing
  return { signing, open: (id: string) => ask(state, signing(id)) }
}
