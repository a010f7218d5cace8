import type { Life } from '@/core/screens'
import { openDraft, readDraft } from '@/kit/saving/keptDraft'

/** Shows several records in the list of the unsent ones. That names them by their towers, of which the kit knows nothing. */
let choose: (names: string[]) => unknown
export const setAsideChoice = (choice: typeof choose) => void (choose = choice)

/** Opens what the user has put aside in a form; of several, the one that he chooses. */
export async function openAside({ aside }: Life) {
  if (aside.value.length === 1) return openDraft(aside.value[0])
  await choose(aside.value.map(({ name }) => name))
  // he may have deleted one there
  aside.value = aside.value.filter(({ name }) => readDraft(name))
}
