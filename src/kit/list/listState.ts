import { defineComponent, h } from 'vue'
import { screen } from '@/core/screens'

/** A page that takes what the controller takes; `goto` reads a state's parameters from it. */
type PageOf<Ctrl> = Ctrl extends (params: infer Params) => any
  ? { default: new () => { $props: { params: unknown extends Params ? { item?: never } : NonNullable<Params> } } }
  : never

/**
 * The row of a `screens.ts` for a list that needs no page of its own: the file of its controller, the controller's
 * name, and then what `screen` takes. Both the file and the page are fetched when the state is first opened.
 *
 *     signList: listState(() => import('./signList'), 'signListCtrl')
 */
export function listState<File, Name extends keyof File, const Fixed extends object = {}>(
  load: () => Promise<File>,
  name: Name,
  params?: Fixed,
  flags?: Parameters<typeof screen>[2],
) {
  async function loadPage() {
    const [file, { default: ListPage }] = await Promise.all([load(), import('./ListPage.vue')])
    const ctrl = file[name] as (params: unknown) => never
    const page = defineComponent({
      props: ['params'],
      setup({ params }) {
        const made = ctrl(params)
        return () => h(ListPage, { screen: made })
      },
    })
    return { default: page }
  }
  return screen(loadPage as unknown as () => Promise<PageOf<File[Name]>>, params, flags)
}
