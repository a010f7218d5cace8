import type { Field } from '@/kit/form'
import type { Loading } from '@/kit/load'
import type { PhotoListOf } from '@/kit/photos'

/** A form in parts, some with photos of their own; `PartsPage.vue` draws it. */
export interface PartsScreen<F extends object> {
  title: string
  saveLabel: string
  state: Loading
  draft: { form: F; resumed?: boolean }
  parts: { fields: readonly Field<F>[]; title?: string; photos?: PhotoListOf }[]
  save(): Promise<unknown>
  /** Deletes the record, where there is one. */
  remove?(): Promise<unknown>
  /** Calls a colleague by video for help. */
  goToXiezhu?(): void
  /** Where the back key leads, when not to the screen below. */
  toList?(): void
}
