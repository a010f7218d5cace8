// How a screen loads what it shows.
export * from '@/core/orOnPhone'
export * from './askedAhead'
export * from './loadOnce'
export * from './orNothing'
export * from './together'
export * from './unlessLost'
export * from './unrefused'
