/*
 * Moves task sheets through their fixed steps and takes the signatures that drive them. A
 * signature request stores the picture first, then goes to the handler for its kind, which either
 * records the path or answers with the reason for refusing. A sheet leaves a step when nobody is
 * left to sign it, except for '070', which ends with a finish time. The work ticket runs through
 * its own steps beside the sheet, and its third signature gives the sheet its permit date. The
 * lists of waiting signatures are worked out from the same records.
 */
import type { Ticket } from '@/modules/maintenance/requests/signRequest'
import { getNowFormatDate } from '../../src/core/dates'
import { type Answers, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { keepUpload } from '../session/uploads'
import { part, type Person, type World } from '../world'
import { briefings, controlCards, lineCards, noTicks, openCards, sentCard } from './sheetCards'
import { conditions, dayAt, found, membersOf, openTexts, sentSheet, sheetOf, sheets, type StoredSheet } from './sheets'
import { earlierSign, keepSign } from './signatures'

/** How a sheet moves from step to step, and what waits for whose signature. */
addMenus('检修', 950, ['工作任务单', 'jxgzrwd'], ['检修签名', 'message'], ['检修待办', 'jxTicketdb'])

/**
 * The steps in sequence; the position in this list counts, not the number. There is no '060', so a
 * sheet at '050' goes on to '070'.
 */
const order = ['010', '020', '030', '040', '050', '070', '080', '090', '100']
function moveOn(sheet: StoredSheet) {
  sheet.workStatus = order[order.indexOf(sheet.workStatus) + 1]
}
/**
 * The one who acts at a step. At '050' that is the group leader, although the crew members are the
 * ones who sign.
 */
const holderOf = (sheet: StoredSheet, step: string) =>
  ['010', '030', '070', '080'].includes(step) ? sheet.ticketManagerId : sheet.groupLeder
/**
 * Whose signatures a step needs: each member's at '050', the holder's alone elsewhere. '070' needs
 * none, because `saveGzrwdList` ends it.
 */
function signersOf(world: World, sheet: StoredSheet, step: string) {
  if (step === '070') return []
  return step === '050' ? membersOf(world, sheet) : [world.person(holderOf(sheet, step))!]
}

/**
 * Gives each sheet the signatures of the steps it has already passed. `rwd-work` at '070' has
 * passed five: one signature each for '010' to '040' and three for '050', so seven, with ids
 * `rwd-work-0` to `rwd-work-6`.
 */
const signs = part(world =>
  sheets(world).flatMap(sheet =>
    order
      .slice(0, order.indexOf(sheet.workStatus))
      .flatMap(workStatus => signersOf(world, sheet, workStatus).map(one => ({ workStatus, personName: one.empName })))
      .map((sign, at) => ({ ...sign, id: `${sheet.id}-${at}`, rwdId: sheet.id, signPath: earlierSign })),
  ),
)
const signsOf = (world: World, sheet: StoredSheet) => signs(world).filter(sign => sign.rwdId === sheet.id)
/**
 * Compares names, since a signature keeps the signer's name and not the user id. Two members of a
 * crew must therefore not share a name.
 */
function stillToSign(world: World, sheet: StoredSheet, step = sheet.workStatus) {
  const given = signsOf(world, sheet).filter(sign => sign.workStatus === step)
  return signersOf(world, sheet, step).filter(one => !given.some(sign => sign.personName === one.empName))
}
const photos = part(() => [] as { rwdId: string; filepath: string }[])

// ---- the ticket of the sheet that is not permitted yet

const ticketSteps = [
  { status: '07', signer: 'u-sunhao', path: 'ticketIssuePicPath1' },
  { status: '08', signer: 'u-sunhao', path: 'ticketAuditPicPath' },
  { status: '09', signer: 'u-hejing', path: 'ticketPermitAuditPicPath' },
  { status: '11', signer: 'u-wujun', path: 'ticketIssuePicPath2' },
] as const
/**
 * Only sheets without a permit date get a ticket. Of the seeded jobs that is `rwd-early`, whose
 * ticket starts at the first step, '07'.
 */
const tickets = part(world =>
  sheets(world)
    .filter(sheet => !sheet.lSignDateXk)
    .map(({ id, ticketCode, equipName }): Ticket => ({
      id: `gzp-${id}`,
      ticketStatus: '07',
      ticketCode,
      lineName: equipName,
    })),
)
/**
 * Gives -1 for a missing ticket and for one at '12', past the last step. No step is found at -1,
 * so neither has a signer.
 */
const ticketStep = (ticket?: Ticket) => ticketSteps.findIndex(step => step.status === ticket?.ticketStatus)

// ---- each kind of signature: it is stored, or the reason why not is answered

type Signer = (sent: Record<string, string>, path: string, world: World, user: Person) => string | undefined
const signTicket: Signer = ({ ticketId, signPersonType }, path, world, user) => {
  const ticket = tickets(world).find(one => one.id === ticketId)
  const at = ticketStep(ticket)
  // The sender's number must fit the ticket's own step, counted from one: at status '09', index 2,
  // only '3' is accepted. A signature from an outdated screen is refused this way.
  if (!ticket || ticketSteps[at]?.signer !== user.id || Number(signPersonType) !== at + 1) return '还没有轮到您'
  // The path goes into the field that belongs to this step, and the ticket takes the status of the
  // next: '09' becomes '11', and '11', the last, becomes '12'.
  Object.assign(ticket, { [ticketSteps[at].path]: path, ticketStatus: ticketSteps[at + 1]?.status ?? '12' })
  // The third signature permits the work. Ticket and sheet have no id in common, so the ticket
  // code links them.
  const sheet = sheets(world).find(one => one.ticketCode === ticket.ticketCode)
  if (sheet && signPersonType === '3') sheet.lSignDateXk = getNowFormatDate()
}
/**
 * Keyed by the `pushType` of the request. Returning nothing means success; a text is the reason
 * for refusal.
 */
const signers: Record<string, Signer | undefined> = {
  workSign({ id, workStatus, currentUserName }, signPath, world, user) {
    const sheet = sheetOf(world, id)
    // The step that the user saw must still be the sheet's current one, and the user must be its
    // holder.
    if (sheet?.workStatus !== workStatus || holderOf(sheet, workStatus) !== user.id) return '还没有轮到您'
    // These two steps fix how the work is permitted and ended, so the choice must have been saved
    // with `saveGzrwdList` before the signature.
    if (workStatus === '030' && !sheet.licenseMode) return '请先在任务单中选择许可方式'
    if (workStatus === '080' && !sheet.endType) return '请先在任务单中选择终结方式'
    // At '050' the members sign one after another on the leader's phone, so the name sent counts
    // and not that of the user. Without one it is the user's own.
    const personName = currentUserName ?? user.empName
    if (!stillToSign(world, sheet).some(one => one.empName === personName)) return `${personName}无需签字`
    signs(world).push({ id: world.newId(), rwdId: id, workStatus, personName, signPath })
    // With three members, the first two signatures at '050' leave the sheet where it is and the
    // third moves it to '070'.
    if (!stillToSign(world, sheet).length) moveOn(sheet)
  },
  cardSign({ id, content }, path, world, user) {
    const card = controlCards(world).find(one => one.id === id)
    const sheet = sheetOf(world, card?.rwdId)
    // Any other content counts as the technician's signature. The manager's review comes second
    // and is refused until the technician has signed.
    const reviews = content === '审核签名'
    const signer = reviews ? sheet?.ticketManagerId : sheet?.technicianUser
    if (!card || user.id !== signer) return '还没有轮到您'
    if (reviews && !card.editorSignPath) return '技术员还没有签名'
    card[reviews ? 'reviewerSignPath' : 'editorSignPath'] = path
  },
  safeSign({ id, currentSignType, ...sent }, path, world) {
    const briefing = briefings(world).find(one => one.id === id)
    // '01' to '03' pick the first to third field of `briefingPaths`; any other number finds none
    // and is refused.
    const member = briefingPaths[Number(currentSignType) - 1]
    if (!briefing || !member) return '交底记录不存在'
    // Values filled in on the signing page are saved together with the signature, but only the
    // names listed here and only those really sent, so nothing else in the briefing is
    // overwritten.
    const values = ['workPersonDivisionArr', 'safeFlag', 'teFlag', ...Object.keys(noTicks)].filter(name => name in sent)
    Object.assign(briefing, Object.fromEntries(values.map(name => [name, sent[name]])), { [member]: path })
  },
  lineSign({ id, currentSignType }, path, world) {
    const card = lineCards(world).find(one => one.id === id)
    if (!card) return '识别卡不存在'
    // A line card can collect several tower signatures, but keeps only the latest of the person in
    // charge.
    if (currentSignType === '01') card.towerSigns.push(path)
    else card.jobChargeSignpath = path
  },
}
/**
 * The order is the order of signing. `safeSign` picks from it by number, and `getSafeSignList`
 * matches it with the sheet's fields by position, so all three must change together.
 */
const briefingPaths = ['jdrSignPath', 'jsjdrSignPath', 'fzrSignPath'] as const

/** The first place of each record that is not signed, where it is that user's. */
function placesFor(
  userId: string,
  world: World,
  records: { id: string; rwdId: string; signed: unknown[] }[],
  whose: (keyof StoredSheet)[],
) {
  return records.flatMap(({ id, rwdId, signed }) => {
    // The first gap alone counts, so later signers see the record only when those before them have
    // signed; -1 means that nothing is missing.
    const [sheet, at] = [sheetOf(world, rwdId), signed.findIndex(path => !path)]
    // The sheet's field may hold one id or several with commas, and splitting serves both. With
    // only the first briefing signature given, `at` is 1 and the field is `ids`, so each member
    // gets the entry with '02'.
    const mine = sheet && at >= 0 && String(sheet[whose[at]]).split(',').includes(userId)
    return mine ? [{ id, lineName: sheet.equipName, currentSignType: `0${at + 1}` }] : []
  })
}

export const answers: Answers = {
  'POST /jxWorkTask/getGzrwdListCondition': conditions,
  'POST /jxWorkTask/getGzrwdList'(params, world) {
    const rows = sheets(world).filter(
      sheet => found(sheet, params) && (sheet.workStatus === '100') === (params.isFinish === '1'),
    )
    return page(rows.map(sentSheet), params.pageNo, params.pageSize)
  },
  'POST /jxWorkTask/sgSaveData': ({ rwdId }, world) => (sheetOf(world, rwdId) ? yes() : no('任务单不存在')),
  'POST /jxWorkTask/deleteRwd'({ id }, world) {
    const sheet = sheetOf(world, id)
    // A sheet can go while it is at '010', '020' or '030'; from '040' on it stays.
    if (!sheet || Number(sheet.workStatus) > 30) return no('已许可的任务单不能删除')
    sheets(world).splice(sheets(world).indexOf(sheet), 1)
    return { status: '0', flag: '删除成功' }
  },

  'POST /User/getGzrwdDetail'({ id }, world) {
    const sheet = sheetOf(world, id)
    if (!sheet) return no('任务单不存在')
    const { control, briefing, line } = openCards(world, sheet)
    return yes({
      ...sentSheet(sheet),
      kzkIsYanShou: !control.length,
      aqjdIsFinish: !briefing.length,
      xlsbkIsFinish: !line.length,
      signList: signsOf(world, sheet),
      picList: photos(world).filter(photo => photo.rwdId === id),
    })
  },
  'POST /Image/upload'({ type, rwdId }, world, call) {
    if (type !== 'rwdJtz' || !sheetOf(world, rwdId)) return ''
    photos(world).push({ rwdId, filepath: keepUpload(world, call, type) })
    return world.newId()
  },
  'POST /User/getWwcZywb'({ id }, world) {
    const sheet = sheetOf(world, id)
    return sheet ? yes(openTexts.flatMap(open => open(world, sheet))) : no('任务单不存在', '-1')
  },
  'POST /User/saveGzrwdList'({ id, currentUserId, licenseMode, endType, wRemarks, finishTimeStr }, world) {
    const sheet = sheetOf(world, id)
    if (sheet?.ticketManagerId !== currentUserId) return no('保存失败：应由工作负责人操作')
    // Values that were not sent are left out, or saving only a remark would wipe the permit mode
    // chosen before.
    const sent = Object.entries({ licenseMode, endType, wRemarks }).filter(([, value]) => value !== undefined)
    Object.assign(sheet, Object.fromEntries(sent))
    // The finish time is what ends '070'. At any other step it is ignored, so a repeated save
    // cannot push the sheet a second step.
    if (finishTimeStr && sheet.workStatus === '070') {
      sheet.finishTime = finishTimeStr
      moveOn(sheet)
    }
    return yes()
  },
  'POST /User/updateBusiness'({ businessTable, businessId, businessField, businessContent }, world) {
    const sheet = businessTable === 'work_task_list' && sheetOf(world, businessId)
    if (!sheet || (businessField !== 'equipName' && businessField !== 'wRemarks')) return no('修改失败')
    sheet[businessField] = businessContent
    return { status: '0', flag: '修改成功' }
  },

  'POST /jxgl/saveSign'(_params, world, { json, user }) {
    const path = keepSign(world, json.base64Str)
    // A ticket id decides first; `pushType` matters only without one. An unknown type leaves no
    // signer and gets the same refusal as a missing picture.
    const signer = json.ticketId ? signTicket : signers[json.pushType]
    const refusal = path && signer ? signer(json, path, world, user!) : '缺少签名'
    return refusal ? no(`签名失败：${refusal}`) : yes(path)
  },
  'POST /jxgl/updateSign'(_params, world, { json }) {
    // Replaces the picture of a signature already given; its step and name stay, so the sheet does
    // not move.
    const sign = json.businessTable === 'work_task_sign' && signs(world).find(one => one.id === json.businessId)
    const path = keepSign(world, json.base64Str)
    if (!sign || !path) return no('签名失败：签名不存在')
    sign.signPath = path
    return yes(path)
  },

  'POST /jxgl/getWorkSignList': ({ workStatuss, groupUnit }, world) =>
    yes(
      sheets(world)
        .filter(sheet => workStatuss.includes(`'${sheet.workStatus}'`) && found(sheet, { station: groupUnit }))
        .map(sentSheet),
    ),
  'POST /jxgl/getWorkXz'({ rwdId }, world) {
    const sheet = sheetOf(world, rwdId)
    return yes(sheet ? stillToSign(world, sheet, '050').map(one => ({ personName: one.empName })) : [])
  },
  'POST /jxgl/getCardSignList'({ condSql }, world) {
    const cards = controlCards(world).map(card => sentCard(world, card))
    // The condition comes as SQL text, which is only searched for clues: a manager's id in quotes,
    // and further down the word "or". Without a match `manager` is undefined.
    const [, manager] = /ticket_manager_id = '(.*)'/.exec(condSql) ?? []
    const chosen = cards.filter(({ editorSignPath, reviewerSignPath, ticketManagerId }) => {
      // A manager gets the cards that the technician has signed and nobody has reviewed. Otherwise
      // it is the cards without the technician's signature, and with "or" also those without a
      // review.
      if (manager) return editorSignPath && !reviewerSignPath && ticketManagerId === manager
      return !editorSignPath || (condSql.includes(' or ') && !reviewerSignPath)
    })
    // A card whose sheet has been deleted has no manager any more and drops out here.
    return yes(chosen.filter(card => card.ticketManagerId))
  },
  'POST /jxgl/getSafeSignList'({ currentId }, world) {
    const records = briefings(world).map(briefing => ({
      ...briefing,
      signed: briefingPaths.map(path => briefing[path]),
    }))
    return yes(placesFor(currentId, world, records, ['groupLeder', 'ids', 'ticketManagerId']))
  },
  'POST /jxgl/getLineSignList'({ currentId }, world) {
    // One tower signature is enough, so only the first is looked at. The places match the fields
    // below: first a member, then the group leader.
    const records = lineCards(world).map(card => ({ ...card, signed: [card.towerSigns[0], card.jobChargeSignpath] }))
    return yes(placesFor(currentId, world, records, ['ids', 'groupLeder']))
  },
  'POST /jxgl/getSignatureByUserId': ({ ticketIssueId1 }, world) =>
    yes(tickets(world).filter(ticket => ticketSteps[ticketStep(ticket)]?.signer === ticketIssueId1)),
  'POST /jxgl/getMessagetask': () => yes([{ title: '通知', content: '本周五召开检修安全分析会' }]),
  'POST /jxgl/getWddb'({ taskManager }) {
    const crew = { taskManager: { id: 'u-wujun' }, participantIds: 'u-zhouqiang,u-malin,u-sunhao,u-hejing' }
    const tasks = [
      { ...crew, taskName: '检修工器具试验', taskStatus: '2', taskPlanFinishTime: dayAt(-1, '17:00'), taskSponsor: {} },
      {
        ...crew,
        taskName: '下周停电检修现场勘察',
        taskStatus: '1',
        taskPlanFinishTime: dayAt(3, '17:00'),
        taskSponsor: {},
      },
    ]
    // The same two tasks go to anyone who manages or takes part in them, one due yesterday and one
    // in three days.
    return yes([crew.taskManager.id, ...crew.participantIds.split(',')].includes(taskManager) ? tasks : [])
  },
}
