/**
 * Towers, lines and channels as the servers send them. No request sends every member: a screen that relies on some
 * says so, `With<Tower, 'lineId'>`, and a row with members of its own extends the record.
 */
export type With<Record, Sure extends keyof Record> = Record & Required<Pick<Record, Sure>>

/** Degrees come as text from most requests, and as numbers from some. */
export type Degrees = string | number

export interface Tower {
  id: string
  towerName: string
  towerNo?: string
  lineId?: string
  lineName?: string
  /** A value of the dictionary VOLTAGE_GRADE, and its label. */
  voltageGrade?: string
  voltageGradeStr?: string
  /** The line, where the server sends it nested. */
  basCSection?: { basCLine?: { xlid?: string; lineName?: string } }
  companyId?: string
  /** Its place along the line. */
  orders?: number
  towerProp?: string
  /** "1" where several circuits share the structure; `ttshIds` then names their towers. */
  ttshFlag?: string
  ttshIds?: string
  lockStatus?: string | number
  /** GPS longitude and latitude, under either pair of names. */
  jdgps?: Degrees
  wdgps?: Degrees
  longitudeGps?: Degrees
  latitudeGps?: Degrees
  /** The same point in the national datum, and in Baidu's. */
  longitudeGb?: Degrees
  latitudeGb?: Degrees
  longitudeBaidu?: Degrees
  latitudeBaidu?: Degrees
  /** How far it is from the position that was sent, in the server's words. */
  distance?: string
  distanceColor?: string
}

/** A tower as the requests of the maps bring it; those of a line come in their order along it. */
export type MapTower = With<Tower, 'lineId' | 'lineName' | 'jdgps' | 'wdgps'> & {
  /** Absent when the tower can be checked in at with one key. */
  canzxxs?: string
}

/** A locked tower has to be unlocked before it can be changed. */
export const isLocked = ({ lockStatus }: Pick<Tower, 'lockStatus'>) => String(lockStatus) === '1'

export interface Line {
  id: string
  lineName: string
  voltageGrade?: string
  voltageGradeStr?: string
  companyId?: string
}
/** A line as other records name it. */
export interface LineRef {
  lineId: string
  lineName?: string
}

/** A stretch of a line's corridor that is patrolled as one. */
export interface Channel {
  id: string
  name?: string
  lineId?: string
  lineName?: string
  channelTypeStr?: string
  /** The numbers of its first and last tower. */
  startNo?: string
  endNo?: string
  /** Where one checks in: the point, its tower, and how near one has to be. */
  signLng?: string
  signLat?: string
  siginTower?: string
  siginTowerNo?: string
  signDistance?: string | number
  distance?: string | number
  twomasterName?: string
}

export type TowerNames = Partial<Pick<Tower, 'towerName' | 'lineName' | 'towerNo'>>
/** What lists call a tower: the server's own name for it, else its line and number. */
export const nameOfTower = ({ towerName, lineName, towerNo }: TowerNames) =>
  towerName || [lineName, towerNo].filter(Boolean).join(' ')
/** What the home, the cards of near towers and shared patrols call it. A channel has no number. */
export const towerTitle = ({ towerName, lineName = '', towerNo }: TowerNames) =>
  towerNo ? `${lineName}#${towerNo}` : towerName || lineName
/** How the description of a defect begins, and how watermarks name its tower. */
export const towerText = ({ lineName, towerNo }: TowerNames = {}) => `${lineName ?? ''}${towerNo ?? ''}`
/** A description without the tower at its beginning. If it does not begin with the tower, it stays as it is. */
export const withoutPlace = (text = '', place = '') => (text.startsWith(place) ? text.slice(place.length) : text)
