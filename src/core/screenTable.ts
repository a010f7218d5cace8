import { type Component, shallowReactive } from 'vue'

export type ScreenParams = Record<string, unknown>
type Page = { default: Component }
export interface ScreenState {
  /** The screen's page, which is fetched when it is first opened, or is there from the start. */
  load: () => Promise<Page> | Page
  /** Fixed parameters, so that several states can share one screen. */
  params: ScreenParams
  /** Homes and the login lie at the bottom of the stack. */
  root?: boolean
  /** True for the few screens that can be seen without a login. */
  open?: boolean
  /** It works without a network: whoever goes on from it is not reminded that there is none. */
  offline?: boolean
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
/** Puts another table in place of the features' own; tests open screens that do not exist yet. */
export function replaceTable(table: ScreenTable) {
  states = table
}

/** Loads the features' own tables. */
let loadTables: (() => Promise<unknown>) | undefined
let loading: Promise<unknown> | undefined
let areLoaded = false
export function setTableLoader(load: () => Promise<unknown>) {
  loadTables = load
}
/** Settles when the features' tables are there; they are loaded once, when the first of their screens is opened. */
export function screensReady() {
  loading ??= loadTables?.()
  // a failed load (the connection broke) is tried again by the next screen
  return loading?.catch(failure => {
    loading = undefined
    throw failure
  })
}
/** The tables for a screen that cannot be opened without them; nothing when it could wait for them in vain. */
export function missingTables() {
  if (!loadTables || areLoaded) return undefined
  return screensReady()!.then(() => {
    areLoaded = true
  })
}
