/*
 * Holds the task sheets that the cards, steps and signatures build on, with the look-ups that they
 * share. Four seeded jobs stand at different steps, dated relative to today, so that there is
 * something new, running, not yet permitted and ended. Other modules change the stored sheets
 * directly, and some fields are held back when a sheet is sent. Who may do what on a sheet comes
 * from the people named on it, while the general right to sign comes from the user's own roles.
 */
import { daysFrom, formatDay } from '../../src/core/dates'
import type { Sheet, WorkText } from '@/modules/maintenance/sheet'
import { type Answers, no, yes } from '../answers'
import { keepUpload } from '../session/uploads'
import { extendWorld, part, teams, type World } from '../world'

/** The work task sheets of the repair team, and who is what on them. */
export interface StoredSheet extends Sheet {
  ticketManagerId: string
  groupLeder: string
  /**
   * User ids of the crew, separated by commas; `membersOf` splits them, and each must belong to a
   * person of the world.
   */
  ids: string
  /** The team whose sheet it is, and the lines that it works on. */
  station: string
  lineIds: string[]
  /**
   * Text as `dayAt` writes it. `found` compares it as text with the limits of the search, so the
   * format must sort in the order of time.
   */
  created: string
  /** All its grounding wires are mounted: always so here. */
  isguazai: boolean
  /** All of them are removed again; `wires.ts` keeps this true. */
  ischaichu: boolean
  /**
   * Must be chosen before the signature at '030' is accepted, as `endType` must before the one at
   * '080'.
   */
  licenseMode?: string
  endType?: string
  finishTime?: string
  wRemarks?: string
}

// Gives two people the role that they hold on the sheets. The data scope is copied from their
// first role, so each must have one already.
extendWorld(world => {
  for (const [id, enname] of Object.entries({ 'u-wujun': 'gzrwdfzr', 'u-zhouqiang': 'xzfzr' })) {
    const { roles } = world.person(id)!
    roles.push({ enname, dataScope: roles[0].dataScope })
  }
})

/**
 * `dayAt(-6, '16:20')` is 16:20:00 six days ago.
 */
export const dayAt = (days: number, clock: string) => `${formatDay(daysFrom(new Date(), days))} ${clock}:00`
/**
 * `days` counts from today to the day of the work. `permitted` is false for one job only, which
 * leaves its ticket still to be signed.
 */
const jobs: [id: string, step: string, days: number, lineId: string, towers: string, permitted: boolean][] = [
  ['rwd-new', '010', 0, 'l-qd', '012号', true],
  ['rwd-work', '070', 0, 'l-tq', '021-024号', true],
  ['rwd-early', '020', 1, 'l-ds', '008号', false],
  ['rwd-ended', '100', -6, 'l-qd', '045号', true],
]
/**
 * Each sheet gets just the fields that its step implies: a permit mode above '030', an end type
 * and finish time at '100'. Numbers follow the position, so the third job is RWD-103 with ticket
 * GZP-203. Keep ticket codes unique, as a ticket finds its sheet by them.
 */
export const sheets = part(world =>
  jobs.map(([id, workStatus, days, lineId, towers, permitted], at): StoredSheet => ({
    id,
    workStatus,
    workMode: `RWD-${101 + at}`,
    ticketCode: `GZP-${201 + at}`,
    equipName: world.lines.find(line => line.id === lineId)!.name + towers,
    unintName: teams.repair.name,
    station: teams.repair.id,
    lineIds: [lineId],
    created: dayAt(days - 2, '15:00'),
    planStartDate: dayAt(days, '08:00'),
    planEndDate: dayAt(days, '18:00'),
    ticketManagerId: 'u-wujun',
    groupLeder: 'u-zhouqiang',
    technicianUser: 'u-sunhao',
    ids: 'u-malin,u-zhaolei,u-liwei',
    names: '马林；赵磊；李伟',
    isguazai: true,
    ischaichu: true,
    ...(permitted && { lSignDateAq: dayAt(days - 1, '16:00'), lSignDateXk: dayAt(days - 1, '17:30') }),
    ...(Number(workStatus) > 30 && { licenseMode: '01' }),
    ...(workStatus === '100' && { endType: '02', finishTime: dayAt(days, '16:20'), lSignDateZj: dayAt(days, '17:00') }),
  })),
)
/**
 * Gives the stored sheet itself and not a copy: callers write to it to change the sheet.
 */
export const sheetOf = (world: World, id?: string) => sheets(world).find(sheet => sheet.id === id)
export const membersOf = (world: World, sheet: StoredSheet) => sheet.ids.split(',').map(id => world.person(id)!)
/** A sheet as the server sends it. */
export const sentSheet = ({ station: _s, lineIds: _l, created: _c, ...sheet }: StoredSheet) => sheet

/** Whether a list's search finds it. The section sees the sheets of all its teams. */
export const found = (sheet: StoredSheet, { station, startCreateStr, endCreateStr }: Record<string, string>) =>
  (!station || [sheet.station, teams.section.id].includes(station)) &&
  sheet.created >= (startCreateStr ?? '') &&
  (!endCreateStr || sheet.created <= endCreateStr)
export const conditions = () => yes({ unitList: Object.values(teams).map(({ id, name }) => ({ id, name })) })

/** Each kind of record says here which of a sheet's are not finished. */
export const openTexts: ((world: World, sheet: StoredSheet) => WorkText[])[] = []

/**
 * The roles a user has on this one sheet, whatever roles the person has elsewhere. Someone named
 * in two places gets both codes; a missing sheet gives none.
 */
function rolesOn(sheet: StoredSheet | undefined, userId: string) {
  const holders = { gzrwdfzr: sheet?.ticketManagerId, xzfzr: sheet?.groupLeder, yjzjsy: sheet?.technicianUser }
  return Object.entries(holders).flatMap(([code, holder]) => (holder === userId ? code : []))
}

export const answers: Answers = {
  'POST /jxgl/getIsSignRole'({ userId }, world) {
    const roles = world.person(userId)?.roles ?? []
    // One of these two roles is enough to sign at all; the answer then lists all the user's roles.
    // An unknown user has none and is refused.
    const signs = roles.some(({ enname }) => ['jxy', 'yjzjsy'].includes(enname))
    return signs ? yes(roles.map(({ enname }) => ({ enname }))) : no('该角色无法签名', '2')
  },
  'POST /jxWorkTask/getIsSignRoleByRwd': ({ userId, rwdId }, world) =>
    yes(rolesOn(sheetOf(world, rwdId), userId).map(enname => ({ enname }))),
  'POST /jxWorkTask/getRoleByRwd': ({ userId, rwdId }, world) => yes(rolesOn(sheetOf(world, rwdId), userId).join(',')),
  'POST /jxWorkTask/getGzrwdDetail'({ id }, world) {
    const sheet = sheetOf(world, id)
    return sheet ? yes(sentSheet(sheet)) : no('任务单不存在')
  },
  'POST /JxImage/upload': ({ dirFile }, world, call) => keepUpload(world, call, dirFile),
}
