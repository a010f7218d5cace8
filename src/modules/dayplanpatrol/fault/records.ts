import type { Page, Refusal } from '@/kit/list'
import type { PhoneOptions, Photo, PhotoListOf } from '@/kit/photos'
import { intToChinese } from '@/kit/form'
import type { LineTower, SectionTower } from './sections'

/** A fault of a line, as the control centre has registered it. */
export interface FaultRegister {
  id?: string
  lineId?: string
  lineName?: string
  /** The first and the last tower of the stretch in which it is thought to lie. */
  towerNoSt?: string
  towerNoEd?: string
  faultTimeStr?: string
  faultWeather?: string
  reclosingPole?: string
  waveRecording?: string
  distributed?: string
  faultBasInfo?: string
  category?: string
  dispatch?: string
  briefing?: string
  status?: string
}
/** The order by which one lineman searches for a fault. */
export interface FaultOrder {
  id: string
  faultId?: string
  patrolNo?: string
  sender?: string
  senderName?: string
  taskPerson?: string
  taskPersonName?: string
  carNum?: string
  patrolStatus?: string
  faultFound?: string
  spotWeather?: string
  profile?: string
  status?: string
  /** When the search began, once something of it has been saved. */
  startTimeStr?: string
  faultRegister?: FaultRegister
}
/** Whether the search of an order has been submitted, and not only saved. */
export const isSubmitted = (order?: Pick<FaultOrder, 'status'>) => String(order?.status) === '3'
/** An order with what has been saved of its search. */
export interface OrderDetail extends FaultOrder {
  fList?: { id: string; filePath: string; fileName?: string }[]
  ptList?: { towerId: string; towerNo: string }[]
  towers?: string
  sectionName?: string
}

/** The towers at which the fault lies, or at which it was searched for. */
export interface Place {
  towers: SectionTower[]
  /** For the user, "1-5,8": see `sectionText`. */
  towerNoStr: string
}
export interface Findings extends Place {
  faultFound: string
  spotWeather: string
  profile: string
  startTimeStr: string
}
export interface Patrol {
  order: FaultOrder
  place: Place
  photos: ({ id: string; name?: string } & ({ file: string } | { preview: string }))[]
}
/** "1" saves, "2" submits. */
export type SaveType = '1' | '2'

/** Where the search of one order is kept: on the server, or in the phone's database. */
export interface FaultStore {
  /** Throws when the server refuses; the user has then been told. */
  load(): Promise<Patrol>
  /** The towers of the fault's line whose number holds the text. */
  towers(pageNo: number, search: string): Promise<Page<LineTower> | Refusal>
  /** What the list of towers says when it is empty. */
  noTowers: string
  photos: PhoneOptions<Photo>
  /** Saves the findings with the new photos; false when it could not, and the user has been told why. */
  save(findings: Findings, photos: PhotoListOf, saveType: SaveType): Promise<boolean>
}

/** The name under which a search is kept that is begun and not saved. */
export const searchDraft = (orderId: string, offline = false) => `faultPatrol${offline ? '_offline' : ''}_${orderId}`
export const photoName = (index: number) => `巡视图片${intToChinese(index + 1)}`
