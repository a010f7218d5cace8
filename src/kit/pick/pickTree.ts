import { computed, ref, shallowReactive } from 'vue'
import { loading, openPopup, showToastTop } from '@/core/feedback'
import { givesUpTicks } from './givesUpTicks'

/**
 * A tree to choose leaves from, in a sheet over the screen:
 *
 *     const tree = { roots: types, children: modelsOf, leaf: isModel, label: node => node.name }
 *     const picked = await pickTree({ title: '设备型号', ...tree })
 *     picked?.[0].node // the model
 *     picked?.[0].path // the types above it
 */

export interface TreeOptions<N> {
  title: string
  roots: readonly N[]
  /** What lies below a node, at hand or asked for when it is first opened. Without an answer the node stays closed. */
  children: (node: N) => readonly N[] | undefined | Promise<readonly N[] | undefined>
  /** Only leaves can be chosen. */
  leaf: (node: N) => boolean
  label: (node: N) => string
  many?: boolean
  /** Runs before a leaf is ticked. A leaf for which it fails stays unticked. */
  taking?: (node: N) => Promise<unknown>
  /** The leaves that a typed text finds, shown in place of the tree; without it there is no search field. */
  search?: (text: string) => Picked<N>[]
}
/** A chosen leaf, and the nodes above it from the root down. */
export interface Picked<N> {
  node: N
  path: N[]
}
interface Branch<N> extends Picked<N> {
  open: boolean
  below?: Branch<N>[]
}

/** Lets the user choose a leaf, or with `many` any number in the order of the taps. Returns nothing when he gave up. */
export const pickTree = <N>(options: TreeOptions<N>) => openPopup<Picked<N>[]>(() => import('./TreeSheet.vue'), options)

/** What `TreeSheet.vue` shows and does. */
export function treeChoice<N>(options: TreeOptions<N>, done: (picked?: Picked<N>[]) => void) {
  const { roots, children, leaf, many, taking, search } = options
  const text = ref('')
  const branches = (nodes: readonly N[], path: N[]) =>
    nodes.map((node): Branch<N> => shallowReactive({ node, path, open: false }))
  const inSight = (level: Branch<N>[]): Branch<N>[] =>
    level.flatMap(branch => [branch, ...(branch.open ? inSight(branch.below ?? []) : [])])
  const top = branches(roots, [])
  const picked = shallowReactive(new Set<Branch<N>>())
  const answer = (chosen: Branch<N>[]) => done(chosen.map(({ node, path }) => ({ node, path })))

  async function unfold(branch: Branch<N>) {
    if (!branch.below) {
      const nodes = await loading(async () => children(branch.node))
      if (!nodes) return
      if (!nodes.length) return showToastTop('该分类下没有内容')
      branch.below = branches(nodes, [...branch.path, branch.node])
    }
    branch.open = !branch.open
  }
  const found = computed(() => search?.(text.value).map((leaf): Branch<N> => shallowReactive({ ...leaf, open: false })))
  async function tick(branch: Branch<N>) {
    if (picked.delete(branch)) return
    if (taking) await loading(() => taking(branch.node))
    picked.add(branch)
  }
  return {
    text,
    rows: computed(() => (text.value && found.value) || inSight(top)),
    picked,
    async tap(branch: Branch<N>) {
      if (!leaf(branch.node)) await unfold(branch)
      else if (many) await tick(branch)
      else answer([branch])
    },
    confirm: () => answer([...picked]),
    async close() {
      if (!picked.size || (await givesUpTicks())) done()
    },
  }
}
