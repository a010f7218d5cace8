import { reactive } from 'vue'
import { once } from '@/core/feedback'

/** One thing that the data centre does, with its control and its state. */
export interface Section {
  readonly title: string
  /** Below the title: what it is for, or how much waits. */
  readonly note: string
  /** Nothing while there is nothing to do. */
  readonly button: string | undefined
  readonly idle: boolean
  readonly state: 'ready' | 'working' | 'done'
  tap(): Promise<void>
}
export interface SectionRules {
  title: string
  /** These two may read reactive state. */
  note: () => string
  button: () => string | undefined
  /** Asks before the work begins; after false it does not. */
  may?: () => Promise<boolean>
  /** Answers true when it is done; else its control is offered again. */
  work: () => Promise<boolean | void>
  /** There is nothing to do: its button is there, but does not stand out. */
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
