import { loading } from '@/core/feedback'
import { http } from '@/core/http'
import type { Field, Member } from '@/kit/form'
import { unlessLost } from '@/kit/load'
import { type Circuit, noCircuit } from './sameTower'

/** What the circuit check has said of the tower, only shown. */
export const circuitFields: Field<Partial<Circuit>>[] = [
  { key: 'isSameTower', labelKey: 'isSameTowerName', label: '是否同塔', readonly: true, when: r => !!r.isSameTower },
  { key: 'supperLineName', label: '同塔线路', readonly: true, when: r => !!r.supperLineName },
  { key: 'supperTowerNo', label: '同塔杆塔', readonly: true, when: r => !!r.supperTowerNo },
]
/** What a form empties when another tower is chosen. */
export const circuitMembers = Object.keys(noCircuit) as (keyof Circuit)[]

type Partner = Record<'lineId' | 'lineName' | 'towerId' | 'towerNo', string>
/**
 * For the kinds that refuse no tower, and only name the other circuit on it. `key` holds the tower, `names` are the
 * members under which the record keeps its partner.
 */
export function partnerCircuit<R extends object>(key: Member<R>, names: Record<keyof Partner, Member<R>>) {
  /**
   * The member that keeps for which tower the server has answered. A stored record has none until its tower changes.
   */
  const asked = `${key}Asked`
  function isKnown(record: R) {
    const answeredFor = Reflect.get(record, asked)
    return answeredFor === undefined || answeredFor === record[key]
  }
  const shown = (member: Member<R>, label: string): Field<R> => ({
    key: member,
    label,
    computed: record => String(record[member] || (isKnown(record) ? `无${label}` : '')),
  })
  async function getTTSH(record: R) {
    const id = String(record[key])
    Reflect.set(record, asked, '')
    const { t } = await http<Partial<Partner> | undefined>({
      method: 'get',
      url: '/detect/getTsshInfo',
      params: { id },
    })
    if (record[key] !== id) return
    Reflect.set(record, asked, id)
    for (const [name, member] of Object.entries(names)) Reflect.set(record, member, t?.[name as keyof Partner] ?? '')
  }
  return {
    members: Object.values(names),
    fields: [shown(names.lineName, '同塔线路'), shown(names.towerNo, '同塔杆塔')],
    getTTSH,
    isKnown,
  }
}
type PartnerCircuit<R extends object> = ReturnType<typeof partnerCircuit<R>>
/** Right before a save: asks once more where no answer came, or the tower would be stored without its other circuit. */
export async function partnersKnown<R extends object>(record: R, ...partners: PartnerCircuit<R>[]) {
  for (const partner of partners) {
    if (!partner.isKnown(record)) await unlessLost(loading(() => partner.getTTSH(record)))
  }
  return true
}
