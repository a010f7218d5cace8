// How a screen loads what it shows.
export * from './askedAhead'
export * from './loadOnce'
export * from './orNothing'
export * from './orOnPhone'
export * from './together'
export * from './unlessLost'
export * from './unrefused'
