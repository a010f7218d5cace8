import { loading } from '@/core/feedback'
import { pickTree } from '@/kit/pick/pickTree'
import { nodesOf } from '../common/typeTree'
import type { Area } from './requests'

/** A warehouse, a part of one, a shelf, or a storage location on a shelf. */
interface PlaceNode extends Area {
  id: string
  name?: string
  /** "0" for a warehouse or a part of one, anything else for a shelf. */
  type?: string
  /** It is a storage location. */
  located?: true
}
const isShelf = ({ type }: PlaceNode) => String(type ?? '0') !== '0'
const nameOf = ({ areaName, name, warehouseName }: PlaceNode) => areaName ?? name ?? warehouseName ?? ''
const named = (path: PlaceNode[]) => path.map(nameOf).join('->')

async function pickPlace(title: string, leaf: (node: PlaceNode) => boolean) {
  const roots = await loading(() => nodesOf<PlaceNode>('getWarehouse'))
  async function children(place: PlaceNode) {
    const nodes = await nodesOf<PlaceNode>('chooseShelev', { pId: place.id })
    // if the service gives no list for a shelf, the shelf counts as empty, and the user is told so
    return isShelf(place) ? (nodes ?? []).map(node => ({ ...node, located: true as const })) : nodes
  }
  return (await pickTree({ title, roots: roots ?? [], children, leaf, label: nameOf }))?.[0]
}

/** Lets the user choose a shelf. `warehouseName` has the names of all that it stands in. */
export async function chooseShelves() {
  const picked = await pickPlace('选择货架', isShelf)
  return picked && { id: picked.node.id, shelveName: nameOf(picked.node), warehouseName: named(picked.path) }
}
/** Lets the user choose one of the storage locations that exist. */
export async function addMaterialArea(): Promise<(Area & { id: string }) | undefined> {
  const picked = await pickPlace('选择货位', node => !!node.located)
  if (!picked) return
  const { node, path } = picked
  const known = { warehouseName: named(path.slice(0, -1)), shelveName: nameOf(path.at(-1)!), areaName: nameOf(node) }
  return { ...known, ...node }
}
