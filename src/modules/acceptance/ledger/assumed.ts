/** What no server is known to speak; `docs/servers/` lists it. */

export interface AssumedLine {
  lineId?: string
  /** The line's id where it has no `lineId`. */
  id?: string
  lineName?: string
}
export interface AssumedTower {
  towerId?: string
  /** The tower's id where it has no `towerId`. */
  id?: string
  lineId?: string
  lineName?: string
  towerNo?: string
}

/** The members that a row of any section shows, where it has them. */
export const ledgerFacts = [
  ['name', '名称'],
  ['model', '型号'],
  ['specification', '规格'],
  ['quantity', '数量'],
  ['position', '位置'],
  ['manufacturer', '生产厂家'],
  ['constructionUnit', '施工单位'],
  ['constructionDate', '施工日期'],
  ['remarks', '备注'],
] as const
export type AssumedLedgerRow = Partial<Record<(typeof ledgerFacts)[number][0], string | number>> & {
  /** Its drawing on the static file server. */
  filePath?: string
  fileName?: string
}
