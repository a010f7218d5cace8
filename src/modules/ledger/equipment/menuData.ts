import { context } from '@/core/context'
import type { DictItem } from '@/core/dicts'
import { http, ok } from '@/core/http'
import type { Line } from '@/domain/towers/records'
import type { Condition } from '@/kit/filter/listFilter'

type Choices =
  'voltageGrades' | 'sbStates' | 'deviceTypeList' | 'platformList' | 'changeTypes' | 'sbTypes' | 'changeStates'
type MenuData = { basCLine?: Line } & Partial<Record<Choices, (DictItem | string)[]>> &
  // a member named after the kind of equipment may hold the state that the search form begins with
  Partial<Record<`dsj${string}`, { sbState?: string }>>
/** A search condition whose choices come with the menu data, under the name `from`. */
export type Offered = Condition & { from?: Choices }

/** What the server gives to a ledger list beside its rows: its line, and the choices of the search conditions. */
export function menuData(url: string, lineId?: string) {
  let data: MenuData | undefined
  let asking: Promise<void> | undefined
  async function ask() {
    const params = { userId: context.user.id, lineId }
    const answer = await http<MenuData>({ method: 'post', url, params, timeout: 15000 })
    if (ok(answer, '0')) data = answer.t
  }
  /** Asked for once, and again only when it could not be had. */
  async function load() {
    if (!data) await (asking ??= ask().finally(() => (asking = undefined)))
    return data
  }

  /** The condition as the filter takes it: the user chooses from what the server offers. */
  function offered({ from, ...condition }: Offered): Condition {
    if (!from) return condition
    const asItem = (row: DictItem | string) => (typeof row === 'string' ? { label: row, value: row } : row)
    return { ...condition, offers: async () => ((await load())?.[from] ?? []).map(asItem) }
  }
  return { load, offered }
}
