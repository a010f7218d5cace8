import type { MapTower } from '@/domain/towers/records'

/** The `type` that asks for the staff who are not online. */
export const offline = 'offline'

/** A line near a point, with all its towers: it is drawn once. */
export interface LineGroup {
  id: string
  lineName?: string
  towers?: MapTower[]
}
export interface DeviceType {
  value: string
  label: string
}
export interface City {
  id: string
  name: string
}
