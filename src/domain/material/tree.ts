import { alert, openPopup } from '@/core/feedback'
import { http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { systemError } from './answers'

/** One kind of material of the catalogue. */
export interface TreeMaterial {
  id: string
  materialName: string
  specification?: string
  materialDw?: string
  /** Its stock; only the trees of the requisitions have it. */
  kcNum?: number | string
}
/** A type of material, with the materials that belong to it. */
export interface MaterialGroup {
  id: string
  name?: string
  materialList?: TreeMaterial[]
}

interface TreeRequest {
  params?: Params
  timeout?: number
  /** The user is not told when the server itself has failed. */
  silent?: boolean
}
/** The types with their materials; nothing when the server refused. */
export async function findMaterialByType({ params, timeout = 10_000, silent }: TreeRequest = {}) {
  const url = '/Material/findMaterialByType'
  const answer = await http<MaterialGroup[] | { mlyLists?: MaterialGroup[] }>({ method: 'get', url, params, timeout })
  // if the request names an area, the server wraps the list
  if (ok(answer, '0')) return asList(Array.isArray(answer.t) ? answer.t : answer.t?.mlyLists)
  if (ok(answer, '-1') && !silent) void alert('提示', systemError)
}

export const materialsOf = (groups: readonly MaterialGroup[]) => groups.flatMap(group => group.materialList ?? [])

/** What a search leaves: the materials whose name holds the text as it was typed, and the types that have any. */
export function searchTree(groups: readonly MaterialGroup[], text: string) {
  if (!text) return groups
  return groups
    .map(group => ({
      ...group,
      materialList: group.materialList?.filter(({ materialName }) => materialName?.includes(text)),
    }))
    .filter(group => group.materialList?.length)
}

const open = (groups: readonly MaterialGroup[], ticked?: string[]) =>
  openPopup<TreeMaterial[]>(() => import('./MaterialSheet.vue'), { groups, ticked })

/** Lets the user choose one material. */
export const pickMaterial = async (groups: readonly MaterialGroup[]) => (await open(groups))?.[0]
/** Lets the user tick any number of materials, also none. Returns them in the tree's order; nothing when he gave up. */
export const pickMaterials = (groups: readonly MaterialGroup[], tickedIds: string[]) => open(groups, tickedIds)
