import { reactive } from 'vue'
import { once } from '@/core/feedback'

/** One upload or download of the data centre, as the page shows it. */
export interface Section {
  readonly title: string
  /** Below the title: what it is for, or how much waits. */
  readonly note: string
  /** The text of its button; without a text there is none. */
  readonly button: string | undefined
  readonly idle: boolean
  readonly state: 'ready' | 'working' | 'done'
  tap(): Promise<void>
}
export interface SectionRules {
  title: string
  note: () => string
  button: () => string | undefined
  /** Runs before the work, for instance to ask the user. After false the work does not begin. */
  may?: () => Promise<boolean>
  /** Returns true when all is done. Else the button is offered again. */
  work: () => Promise<boolean | void>
  /** There is nothing to do: the button is there, but does not stand out. */
  idle?: () => boolean
}

export function section({ title, note, button, may, work, idle = () => false }: SectionRules): Section {
  const state = reactive({
    title,
    get note() {
      return note()
    },
    get button() {
      return button()
    },
    get idle() {
      return idle()
    },
    state: 'ready' as Section['state'],
    tap: once(async () => {
      if (may && !(await may())) return
      let done: boolean | void = false
      state.state = 'working'
      try {
        done = await work()
      } finally {
        state.state = done ? 'done' : 'ready'
      }
    }),
  })
  return state
}
