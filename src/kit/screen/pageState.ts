import { type Component, defineComponent, h } from 'vue'
import { screen } from '@/core/screens'

/** A page that takes what the controller takes; `goto` reads a state's parameters from it. */
type PageOf<Ctrl> = Ctrl extends (params: infer Params) => any
  ? { default: new () => { $props: { params: unknown extends Params ? { item?: never } : NonNullable<Params> } } }
  : never

/**
 * For a page that draws many screens, each with a controller of its own, which the page gets as `screen`, or under another
 * name. Returns the function that makes their rows in a `screens.ts`: it takes the controller's file and name, and then what `screen` of
 * `core/screens` takes. Both the file and the page are fetched when the state is first opened.
 */
export const statesOf = (sharedPage: () => Promise<{ default: unknown }>, prop = 'screen') =>
  function state<File, Name extends keyof File, const Fixed extends object = {}>(
    load: () => Promise<File>,
    name: Name,
    params?: Fixed,
    flags?: Parameters<typeof screen>[2],
  ) {
    async function loadPage() {
      const [file, { default: shared }] = await Promise.all([load(), sharedPage()])
      const ctrl = file[name] as (params: unknown) => never
      const page = defineComponent({
        props: ['params'],
        setup({ params }) {
          const made = ctrl(params)
          return () => h(shared as Component, { [prop]: made })
        },
      })
      return { default: page }
    }
    return screen(loadPage as unknown as () => Promise<PageOf<File[Name]>>, params, flags)
  }
