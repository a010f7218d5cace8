/** A place where a line crosses something: one entry of the crossing ledger. Each code has its name beside it. */
export interface Crossing {
  id: string
  voltageGrade?: string
  voltageGradeName?: string
  lineId?: string
  lineName?: string
  towerId?: string
  towerNo?: string
  /** The station that looks after it. */
  office?: { id: string; name: string }
  /** What is crossed: its type, level and name, and its tower's number if it is another power line. */
  kywType?: string
  kywTypeName?: string
  kywLevel?: string
  kywLevelName?: string
  kywName?: string
  kywGth?: string
  kywMethod?: string
  kywMethodName?: string
  jckyStatus?: string
  jckyStatusName?: string
  /** "1" when the tower carries a second circuit, whose tower and line follow. */
  isSameTower?: string
  isSameTowerName?: string
  supperTowerId?: string
  supperTowerNo?: string
  supperLineId?: string
  supperLineName?: string
  remarks?: string
  createDate?: string
  createUserName?: string
}

/** A clearance measured at a crossing, with the values of the crossing's ledger entry. */
export interface Measurement extends Crossing {
  /** The id of the ledger entry. */
  jckyid?: string
  /** As the instrument showed them. */
  distancesm?: string
  angle?: string
  /** Metres: the conductor above the ground, the height of what is crossed, and the clearance between the two. */
  ddjl?: string
  bkywgd?: string
  jkjj?: string
  /** The server's verdict. */
  ifhg?: string
  ifhgName?: string
  device?: string
  deviceName?: string
  /** The temperature at the survey. */
  surveywd?: string
  surveyuser?: string
  surveyuserName?: string
  surveydate?: string
  /** Added by the client: "1" where the user may delete it. */
  deleteFlag?: '1'
}

export type SpanSide = 'kyX' | 'kyD'
/** The towers of a main crossing: the first and last of its tension section, and the two of the crossing span. */
export type AcrossTower = 'nzQ' | 'nzZ' | SpanSide
type Towers = `${AcrossTower}Tower${'Id' | 'No'}`
/** Of either span tower: the line and tower of its second circuit, its longitude and its latitude. */
type Sides = `${SpanSide}${'TtLineId' | 'TtLineName' | 'TtTowerId' | 'TtTowerNo' | 'Jd' | 'Wd'}`

/** One of the crossings that matter most ("三跨"). */
export interface MainCrossing extends Partial<Record<Towers | Sides, string>> {
  id: string
  officeId?: string
  officeName?: string
  userId?: string
  userName?: string
  lineId?: string
  lineName?: string
  acrossName?: string
  milestone?: string
  acrossType?: string
  acrossTypeName?: string
  nzType?: string
  status?: string
  /** The name of `status`. */
  conclusionName?: string
  transformDateStr?: string
  /** Who owns what is crossed. */
  bkyUnit?: string
  bkyUserName?: string
  bkyPhone?: string
  remarks?: string
}
