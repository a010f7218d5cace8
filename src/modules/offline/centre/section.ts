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
  /** Asked before it counts as working; false ends there. */
  may?: () => Promise<boolean>
  /** True when it has ended well; else its control is offered again. */
  work: () => Promise<boolean | void>
  /** Nothing waits: its control is there, but calls for nobody. */
  idle?: () => boolean
}

export function section({ title, note, button, may, work, idle = () => false }: SectionRules): Section {
  const made = reactive({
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
      made.state = 'working'
      try {
        done = await work()
      } finally {
        made.state = done ? 'done' : 'ready'
      }
    }),
  })
  return made
}
