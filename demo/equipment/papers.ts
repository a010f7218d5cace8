import { no } from '../answers'
import { storeSignature } from '../materials/signatures'
import { extendWorld, type World } from '../world'

/** What all applications for equipment have in common. */

/** One step of an approval, as its record lists it. */
export interface Step {
  approverName?: string
  approveTimeStr: string
  shResult: string
  approveRemark?: string
}
const two = (part: number) => String(part).padStart(2, '0')
export function stamp(date = new Date()) {
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-')
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')}`
}
export const nameOf = (world: World, id = '') => world.person(id)?.empName
export const stepBy = (world: World, id: string | undefined, shResult: string, approveRemark?: string): Step => ({
  approverName: nameOf(world, id),
  approveTimeStr: stamp(),
  shResult,
  approveRemark,
})
/** Refuses a record that lacks one of these members. */
export function requires(json: Record<string, unknown> | undefined, members: string[]) {
  const lacking = members.find(member => json?.[member] === undefined || json[member] === '')
  return lacking && no(`缺少参数：${lacking}`)
}
/** The signature on the first day's applications. */
export const firstSignature = '/upload/sign/chenfei.svg'
const strokes = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 240 100" fill="none" stroke="#14202b" stroke-width="3" stroke-linecap="round">
  <path d="M30 18v66M32 20q26-4 14 14t-12 10q22 0 8 18M62 26h44M82 14q-10 22-18 34h40M84 38v44q-2 8-12 2M70 60l-8 14M96 58l12 14"/>
  <path d="M136 24h60q2 40 26 56 6 2 6-12M186 38l-14 10M184 58l-12-8"/>
</svg>`
extendWorld(({ uploads }) => uploads.set(firstSignature, { type: 'image/svg+xml', content: Buffer.from(strokes) }))
/** Keeps a signature that came with a record; answers its path. */
export const signed = (world: World, signUrl: string) => storeSignature(world, signUrl)

/** The report of what happened to a device, as an application brings it. */
export interface Accident {
  weatherCondition?: string
  accidentSummary?: string
  staffs?: string
  materialTypeName?: string
  accidentReason?: string
  counterMeasures?: string
  problem?: string
  remarks?: string
  accidentPath?: string
}
/** What an approver has entered about a case. */
export interface CaseAnalysis {
  caseNo?: string
  analysisCost?: string
  sourceCost?: string
  casePath?: string
}
/** The files of a joined list of paths. */
export const filesOf = (paths = '') =>
  paths
    .split(',')
    .filter(Boolean)
    .map(filePath => ({
      fileName: filePath
        .split('/')
        .pop()!
        .replace(/^n-\w+-\d+-/, ''),
      filePath,
    }))
export const accidentRecord = (positionName: string, { accidentPath, ...accident }: Accident) => ({
  ...accident,
  positionName,
  picList: filesOf(accidentPath),
})
export const caseRecord = (found?: CaseAnalysis) => found && { ...found, caseFile: filesOf(found.casePath) }

/** The rows whose status and words are asked for; a tab may ask for several statuses. */
export const matching =
  ({ orderStatus = '', variableName = '' }: Record<string, string>) =>
  (row: { status?: string }) =>
    (!orderStatus || orderStatus.split(',').includes(row.status ?? '')) &&
    (!variableName || Object.values(row).some(value => typeof value === 'string' && value.includes(variableName)))
