import { command } from './command'

/** "1" by car, "2" by bicycle, "3" on foot; the destination in the Baidu datum, latitude first. */
export const navigate = (kind: '1' | '2' | '3', destination: string, name: string) => command(kind, destination, name)
