import { context } from '@/core/context'
import { alert } from '@/core/feedback'
import { locals } from '@/core/locals'
import { gotoDetail, onShown } from '@/core/screens'
import { held } from '../held'

/** What a form and the signature screen `sign` hand each other under the local key `flowData`. */
export interface Signed {
  /** Stored path of the signature image; empty until the user has signed. */
  imagePath?: string
  remark?: string
}

/** The path of the signature image that the user has stored; nothing, and the user is told, when there is none. */
export async function storedSignature(): Promise<string | undefined> {
  const params = { userId: context.user.id }
  const what = { method: 'post', url: '/flowSign/getSignPath', params, timeout: 15_000 } as const
  const answer = await held('提交中...', what).catch(() => undefined)
  if (answer?.flag) return answer.flag
  await alert('签名不能为空！', '')
}

/**
 * Lets a form send its user to the signature screen. `signed` gets the signature when the user is back, together with
 * the remark that the form had. Call it while the form is set up.
 */
export function handSignature(title: string, signed: (by: Signed) => void) {
  let asked = false
  onShown(() => {
    if (!asked) return
    asked = false
    const { imagePath, remark } = locals.getObject<Signed>('flowData')
    locals.remove('flowData')
    if (imagePath) signed({ imagePath, remark })
  })
  return (remark = '') => {
    asked = true
    locals.setObject('flowData', { imagePath: '', remark } satisfies Signed)
    gotoDetail('sign', { title })
  }
}
