import type { Aside } from '@/core/screens'
import { openDraft } from '@/kit/saving/keptDraft'

/** Shows several records in the list of the unsent ones. That names them by their towers, of which the kit knows nothing. */
let choose: (names: string[]) => unknown
export const setAsideChoice = (choice: typeof choose) => void (choose = choice)

/** Opens what the user has put aside in a form; of several, the one that he chooses. */
export const openAside = (aside: readonly Aside[]) =>
  aside.length > 1 ? choose(aside.map(({ name }) => name)) : openDraft(aside[0])
