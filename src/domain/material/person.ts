import { alert, loading } from '@/core/feedback'
import { http } from '@/core/http'
import { scanText } from '@/kit/scan/scanText'
import { found, lookup } from './labels'

interface Person {
  id: string
  empName: string
  /** The code of his role. */
  enname?: string
}

/**
 * Has the user scan the code by which a colleague is known. `validate` is the address that reads it, which the server
 * spells in two ways. Nothing when the user gave up, or the server does not know the code.
 */
export async function scanPerson(validate: string, unreadable?: () => unknown) {
  await alert('提示', '请扫描人物二维码')
  const resStr = await scanText(unreadable)
  if (!resStr) return
  return loading(async () => {
    const empId = found(await http<{ empId?: string }>(lookup(validate, { resStr })))?.empId
    const person = empId && found(await http<Person>(lookup('/Material/getUserInfo', { id: empId })))
    return person ? { ...person, empId } : undefined
  })
}
