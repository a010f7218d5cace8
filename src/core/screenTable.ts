import { type Component, shallowReactive } from 'vue'

export type ScreenParams = Record<string, unknown>
type Page = { default: Component }
export interface ScreenState {
  /** Brings the screen's page: fetches it when the screen is first opened, or has it from the start. */
  load: () => Promise<Page> | Page
  /** Fixed parameters, so that several states can share one page. */
  params: ScreenParams
  /** Homes and the login lie at the bottom of the stack. */
  root?: boolean
  /** True for the few screens that can be seen without a login. */
  open?: boolean
  /** True where the screen works without a network: whoever goes on from it is not told that there is none. */
  offline?: boolean
  /** True where a screen that answers the one below it can also be opened by itself, to go on with what was begun. */
  alone?: boolean
}
export type ScreenTable = Record<string, ScreenState>

/** All states: the login's, and those of the features once their tables are loaded. */
let states: ScreenTable = shallowReactive<ScreenTable>({})
export const stateOf = (name: string) => states[name]
export const hasState = (name: string) => !!states[name]?.load
/** The names of all screens that need a logged-in user. */
export const needLoginView = () => Object.keys(states).filter(name => !states[name].open)
export function addScreens(table: ScreenTable) {
  const twice = Object.keys(table).filter(name => Object.hasOwn(states, name))
  if (twice.length) throw new Error(`states given twice: ${twice.join(', ')}`)
  Object.assign(states, table)
}
/** For tests: puts another table in place of all others. */
export function replaceTable(table: ScreenTable) {
  states = table
}

let loadTables: (() => Promise<unknown>) | undefined
/** `load` brings the features' own tables. */
export function setTableLoader(load: () => Promise<unknown>) {
  loadTables = load
}
let loading: Promise<void> | undefined
let areLoaded = false
/** Settles when the features' tables are there; they are loaded once, when the first of their screens is opened. */
export function screensReady() {
  loading ??= loadFeatures()
  return loading
}
async function loadFeatures() {
  try {
    await loadTables?.()
    areLoaded = true
  } catch (failure) {
    // the connection broke: the next screen that is opened tries again
    loading = undefined
    throw failure
  }
}
/** The loading of the features' tables, in one of which an unknown name may stand; nothing once they are there. */
export const tablesToCome = () => (loadTables && !areLoaded ? screensReady() : undefined)
