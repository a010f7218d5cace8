import { alert, loading } from '@/core/feedback'
import { type Answer, http, type Params } from '@/core/http'
import { scanText } from '@/kit/scan/scanText'
import { payloadOf, storeQuery } from './labels'

export interface Person {
  id: string
  empName?: string
  /** The code of his role. */
  enname?: string
}
interface PersonScan {
  /** The request for the person's record. */
  record?: string
  unreadable?: () => void
  /** Runs with the server's answer when the code belongs to nobody. */
  refused?: (answer: Answer) => unknown
}

/**
 * Has the user scan the code by which a colleague is known. `validate` is the request that reads the code: the server
 * has several. Returns nothing when the user gave up, or when the server does not know the code.
 */
export async function scanPerson<P extends { id: string } = Person>(
  validate: string,
  { record = '/Material/getUserInfo', unreadable, refused }: PersonScan = {},
) {
  await alert('提示', '请扫描人物二维码')
  const resStr = await scanText(unreadable)
  if (!resStr) return
  async function ask<T>(url: string, params: Params) {
    const answer = await http<T | undefined>(storeQuery(url, params))
    const payload = payloadOf(answer)
    if (!payload) refused?.(answer)
    return payload
  }
  return loading(async () => {
    const code = await ask<{ empId?: string }>(validate, { resStr })
    const person = code?.empId && (await ask<P>(record, { id: code.empId }))
    return person ? { ...person, empId: code.empId! } : undefined
  })
}
