/** A strip was turned, or a day or month chosen by a tap. */
export type How = 'tap' | 'turn'
type Listener = (how: How) => unknown

/** Tells each choice of days to the screen that made the strip, and to the list that was given it. */
export function choices(changed?: () => unknown) {
  const listeners: Listener[] = changed ? [() => changed()] : []
  return {
    onChoice: (listener: Listener) => void listeners.push(listener),
    tell: (how: How = 'tap') => Promise.all(listeners.map(listener => listener(how))),
  }
}
