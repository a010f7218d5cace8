// No server is known to speak these: see docs/servers/.

/** The counts of a list's three tabs, whatever the cloud calls them: its first three numbers. */
export function tabCounts(counts?: object) {
  const numbers = Object.values(counts ?? {}).filter(value => /^\d+$/.test(String(value)))
  return Object.fromEntries(numbers.slice(0, 3).map((count, at) => [at + 1, Number(count)]))
}

/** In the order of `licenseMode` and `endType` on the main server's task sheets. */
export const permitModes = [
  { value: '1', label: '电话许可' },
  { value: '2', label: '当面许可' },
]
export const finishWays = [
  { value: '1', label: '电话终结' },
  { value: '2', label: '当面终结' },
]
/** The statuses at which a group's sheet waits for its permit, and for its end. */
export const sheetStatus = { permit: '3', end: '4' }

/** What a ticket or a sheet shows of itself beside the members that its steps need. */
export interface Shown {
  lineName?: string
  workLeaderName?: string
  permitUserName?: string
  teamLeaderName?: string
  taskTeamName?: string
  workContent?: string
  startTime?: string
  endTime?: string
  permitMode?: string
  finishWay?: string
  remarks?: string
}
const labelIn = (choices: typeof permitModes, value?: string) => choices.find(choice => choice.value === value)?.label
/** How the work was permitted and ended. */
export const agreedFacts = ({ permitMode, finishWay, remarks }: Shown) =>
  [
    ['许可方式', labelIn(permitModes, permitMode)],
    ['终结方式', labelIn(finishWays, finishWay)],
    ['备注', remarks],
  ] as const
