import { computed } from 'vue'
import { context } from '@/core/context'
import { alert, once } from '@/core/feedback'
import { asList } from '@/core/locals'
import { gotoDetail } from '@/core/screens'
import { changedSigned, textsIn } from '@/domain/approvals/underSignature'
import { stepsAt } from '@/kit/paper/paperSteps'
import { pickMember } from '../steps'
import { type Kind, notTheLeader, wording } from './kinds'
import type { ControlRecord } from './requests'
import type { SignRequest } from './workSign'

/** The members who have still to sign, in the group's order. A signature carries a name, and no id. */
function pendingMembers({ signatures }: Kind, record: ControlRecord) {
  const signed = asList(record[signatures]).map(({ name }) => name)
  return asList(record.groupList).filter(({ personName }) => !signed.includes(personName))
}
/**
 * Whether the leader has signed. He signs first: if the server does not list his signature, a member's signature
 * implies it. Undefined as long as no member has signed either, because then nobody can tell.
 */
export function leaderSigned(kind: Kind, record: ControlRecord) {
  if (record.leaderSignList) return record.leaderSignList.length > 0
  return pendingMembers(kind, record).length < asList(record.groupList).length || undefined
}
/**
 * Asked before a change to what members have signed: they may do so before their leader, whose signature alone closes
 * the record. Their signatures stay, so they have to hear of it.
 */
export function changedUnderSignature(kind: Kind, stored: ControlRecord, now: ControlRecord) {
  const names = asList(stored[kind.signatures]).map(({ name }) => name)
  const [before, after] = [stored, now].map(record => textsIn(kind.fields, wording(kind, record)))
  return changedSigned(names.length ? `${names.join('、')}已签名` : '', before, after)
}

/**
 * `mine`: the user fills the record and signs it as the leader. There are no steps while nobody can tell whether the
 * leader has signed.
 */
export function recordSteps(kind: Kind, record: ControlRecord, { isSaved, mine }: { isSaved: boolean; mine: boolean }) {
  const isSigned = leaderSigned(kind, record)
  if (isSaved && isSigned === undefined) return []
  const pending = pendingMembers(kind, record)
  const members = asList(record.groupList)
  const done = [isSaved, !!isSigned, ...members.map(member => !pending.includes(member))]
  const steps = [
    { name: '填写记录' },
    { name: '负责人签名', who: record.leaderSignList?.[0]?.name },
    ...members.map(member => ({ name: '签名', who: member.personName })),
  ]
  const at = done.includes(false) ? done.indexOf(false) : steps.length
  // the leader should sign first, but a member may have signed before him: each step shows whether it is done itself
  return stepsAt(steps, at, mine && at < 2).map((step, place) =>
    done[place] ? { ...step, state: 'done' as const } : step,
  )
}

/** Who signs next, and the members after him. */
export type Signer = Pick<SignRequest, 'signRole' | 'name' | 'userList'>
interface Signing {
  kind: Kind
  record: () => ControlRecord
  /** The user leads the group. */
  leads: () => boolean
  /** Reads the record again where that has failed after the last signature. */
  renewed: () => Promise<unknown>
  /** Runs before the signature page opens, which it can prevent. */
  before?: (signer: Signer) => Promise<boolean>
}
/** The group leader signs a stored record, and then his members do, on the same phone. */
export function recordSigning({ kind, record, leads, renewed, before }: Signing) {
  function openPad(signer: Signer) {
    const { id = '', rwdId } = record()
    gotoDetail('workSign', { rwdId, workId: id, signType: kind.signType, ...signer })
  }
  const sign = async (signer: Signer) => (!before || (await before(signer))) && openPad(signer)
  return {
    openPad,
    /** Whose signature the user can take next. */
    due: computed(() => {
      const isSigned = leaderSigned(kind, record())
      if (!leads() || isSigned === undefined) return undefined
      if (!isSigned) return 'leader'
      return pendingMembers(kind, record()).length ? 'group' : undefined
    }),
    leaderSign: once(async () => {
      await renewed()
      if (leads()) await sign({ signRole: '01', name: context.user.empName })
      else if (record().editFlag === false) notTheLeader()
    }),
    groupSign: once(async () => {
      await renewed()
      if (!leads()) return
      const pending = pendingMembers(kind, record())
      if (!pending.length) return void alert('小组成员签名', '签名已完成!')
      const first = await pickMember(pending)
      const userList = pending.filter(member => member !== first)
      if (first) await sign({ signRole: '02', name: first.personName, userList })
    }),
  }
}
