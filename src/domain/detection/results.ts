// What the table of the kinds says about the statistics of their results.

/** One class of results: the member that counts it, its name and its colour. */
export type ResultSlice = readonly [key: string, name: string, color: string]
/** Across the kinds one colour stands for one grade. */
export const [green, blue, orange, red] = ['#52C41A', '#16b0ff', '#ffae00', '#F7412D']
export const passedOrNot: ResultSlice[] = [
  ['hgsl', '合格数', green],
  ['bhgsl', '不合格数', '#e2e2e2'],
]

export type ResultKey = 'result' | 'ifhg' | 'conclusion' | 'gaugeflag' | 'yxjy'
/** A member that holds a record's result, with the dictionary of its values where it has one. */
export type ResultField = readonly [key: ResultKey, label: string, dict?: string]

/** The list of the records behind a kind's chart. */
export interface ResultList<Family extends string> {
  state: `detect${Family}List`
  url: string
  /** The last is the verdict. */
  fields: readonly ResultField[]
  /** "post" where it is left out. */
  method?: 'get'
  /** "0" where it is left out. */
  success?: '1'
  /** The parameters for the first and the last day, where they have not the usual names. */
  dates?: readonly [begin: string, end: string]
  /** Another list, for a chart that counts the measured places and not the records. */
  ledger?: { name: string; url: string }
}
export const resultList = <Family extends string>(family: Family, ...fields: ResultField[]): ResultList<Family> => ({
  state: `detect${family}List`,
  url: `/olvuDetectionTj/${family.toLowerCase()}List`,
  fields,
})

/** How a result is coloured: by its words, as each dictionary has codes of its own. */
export function resultTone(result = ''): 'good' | 'warn' | 'bad' | undefined {
  if (/^(无|未见|未发现)/.test(result)) return 'good'
  if (/不(合格|正常|安全)|危|严重|退出|Ⅲ/.test(result)) return 'bad'
  if (/缺陷|异常|一般|可控|跟踪/.test(result)) return 'warn'
  if (/合格|正常|安全|继续/.test(result)) return 'good'
}

/** What was washed off each surface of an insulator: the salt and the ash, under the names that the form gives them. */
export function densitiesOf(details: readonly { esdd?: string; nsdd?: string }[] = []) {
  const inWords = (label: string, values: (string | undefined)[]) =>
    values.some(Boolean) ? [`${label} ${values.map(value => value || '—').join(' / ')}`] : []
  const salt = details.map(detail => detail.esdd)
  const ash = details.map(detail => detail.nsdd)
  return [...inWords('等值盐密', salt), ...inWords('灰密', ash)].join(' · ')
}
