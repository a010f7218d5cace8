import { context } from '@/core/context'

/** Signs the step that a record is at; `key` is its id, a comma and its kind. */
export function saveMaterialSign(key: string, base64Str: string) {
  const [id, businessType] = key.split(',')
  return { url: '/Material/saveMaterialSign', json: { id, businessType, approverId: context.user.id, base64Str } }
}
