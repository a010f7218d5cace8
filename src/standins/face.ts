import { toast } from '@/core/feedback'
import { makeId } from '@/core/ids'
import { locals } from '@/core/locals'
import { phone } from '@/plugins/phone'
import type { Commands } from '.'
import { photograph } from './camera'

declare module '@/core/locals' {
  interface Stored {
    standin_faces: Faces
  }
}

interface Faces {
  people: string[]
  groups: Record<string, { name: string; people: string[] }>
}
const key = 'standin_faces'
function faces(): Faces {
  const { people = [], groups = {} } = locals.getObject(key)
  return { people, groups }
}
/** By the numbers under which `plugins/face.ts` calls them. */
const operations = {
  createGroup: '1',
  deleteGroup: '2',
  register: '3',
  unregister: '4',
  join: '5',
  leave: '6',
  recognise: '7',
}
const without = (list: string[], person: string) => list.filter(other => other !== person)

/**
 * The face kit: remembers who is registered in this browser, and in which groups. A browser cannot compare faces, so a
 * check takes a picture and passes for those who are registered here, and for nobody else.
 */
function operate(operation: string, person: string, groupId: string, name: string, image: string) {
  const known = faces()
  const group = known.groups[groupId]
  let answer: { status: string; groupId?: string } = { status: 'ok' }
  if (operation === operations.createGroup) {
    answer = { status: 'ok', groupId: makeId() }
    known.groups[answer.groupId!] = { name, people: [] }
  } else if (operation === operations.deleteGroup) delete known.groups[groupId]
  else if (operation === operations.register && image) known.people = [...without(known.people, person), person]
  else if (operation === operations.unregister) known.people = without(known.people, person)
  // a group made on another phone is known by its id alone
  else if (operation === operations.join) known.groups[groupId] = { name, people: [...(group?.people ?? []), person] }
  else if (operation === operations.leave) {
    if (group) group.people = without(group.people, person)
  } else answer = { status: 'failed' }
  locals.setObject(key, known)
  return answer
}

export const commands: Commands = {
  async '15'(operation: string, person: string, groupId: string, name: string, image: string) {
    // the app's users rely on the check: one that lets anybody pass must not stand in for it
    if (phone.inShell()) {
      toast('此客户端不支持人脸识别，请使用密码登录', 'middle')
      return '{"status":"failed"}'
    }
    if (operation !== operations.recognise) return JSON.stringify(operate(operation, person, groupId, name, image))
    if (!faces().people.includes(person)) {
      toast('此浏览器中没有登记过您的人脸，请先登记', 'middle')
      return '{"status":"unknown"}'
    }
    return JSON.stringify({ status: (await photograph('人脸识别')) ? 'ok' : 'cancelled' })
  },
}
