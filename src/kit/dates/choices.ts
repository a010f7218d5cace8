type Listener = () => unknown

/** Who is told of each choice of days: the screen that made the strip, and a list that was given it. */
export function choices(changed?: Listener) {
  const listeners = changed ? [changed] : []
  return {
    onChoice: (listener: Listener) => void listeners.push(listener),
    tell: () => Promise.all(listeners.map(listener => listener())),
  }
}
