import type { Ref } from 'vue'
import { alert } from '@/core/feedback'
import type { Request } from '@/core/http'
import type { Step } from '@/domain/approvals/flowStep'
import { closeSaved, materialSave, type SaveRules } from '@/domain/material/answers'
import type { MaterialLine, materialLines } from '@/domain/material/lines'
import type { LookUp, recordDraft, Saving } from '@/kit/saving'
import type { Field } from '@/kit/form'
import type { Loading } from '@/kit/load'
import type { Fact } from '@/kit/record/Facts.vue'

/**
 * For `SaveRules.refusals`: with the status "2" somebody has decided the application meanwhile, and the form closes.
 */
export const decidedMeanwhile = { 2: { text: '保存失败，该申请单已审核！', leave: true } } as const

/** A form on which a requisition is written, as `ApplyPage.vue` draws it. */
export interface ApplyForm<Form extends object> {
  title: string
  /** That of what has to be loaded first. */
  state?: Loading
  facts?: () => readonly Fact[]
  /** Who has returned it, and why. */
  steps?: Ref<readonly Step[] | undefined>
  draft: { form: Form }
  fields: readonly Field<Form>[]
  edit?: ReturnType<typeof materialLines>
  lineFields?: (line: MaterialLine) => readonly Field<MaterialLine>[]
  /** The area whose stock of each material can be looked at. */
  area?: () => string
  signature?: Ref<string>
  signPost?: () => unknown
  save: () => unknown
}

interface Applying<R>
  extends Pick<SaveRules, 'refusals'>, Pick<Saving<true, [], R>, 'isComplete' | 'single' | 'prepare'> {
  /** The application as it stands in the form. */
  request: () => Request
  lookUp: LookUp<[], R>
  /**
   * Asked before each save, for kinds whose refusal does not say it: whether the application has been decided since it
   * was opened.
   */
  isDecided?: () => Promise<boolean>
}
/**
 * Returns the function that saves an application, and then closes its form: also when it has been decided meanwhile.
 */
export function applying<R>(
  draft: Pick<ReturnType<typeof recordDraft>, 'saving'>,
  { request, refusals = decidedMeanwhile, isDecided, ...how }: Applying<R>,
) {
  let isOver = false
  return draft.saving({
    ...how,
    // not in `send`: who has stopped waiting for this answer stays in his form, and nothing goes out
    async prepare() {
      isOver = !!(await isDecided?.())
      return isOver || !how.prepare || how.prepare()
    },
    async send() {
      if (!isOver) return materialSave(request(), { success: '0', refusals })
      void alert('提示', decidedMeanwhile[2].text)
      return 'leave'
    },
    settled: closeSaved,
  })
}
