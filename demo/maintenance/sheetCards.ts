/*
 * Keeps the three kinds of record that go with a task sheet and answers the requests that read and
 * write them. Every sheet has a control card from the start, while line cards and briefings exist
 * for sheets whose work has begun and are otherwise written by the crew. Records point to their
 * sheet by `rwdId`. What is still missing is worked out afresh from acceptances and signatures at
 * each request, never stored, and the result is handed to the sheet's own pages through
 * `openTexts`.
 */
import type { DangerPoint } from '@/modules/maintenance/assumed'
import type {
  Acceptance,
  Briefing,
  CheckAnswer,
  ControlCard,
  KeyOperation,
  LineCard,
} from '@/modules/maintenance/cards/requests'
import { type Answers, no, page, yes } from '../answers'
import { part, type World } from '../world'
import { conditions, found, membersOf, openTexts, sheetOf, sheets, type StoredSheet } from './sheets'
import { earlierSign } from './signatures'

// Control cards, line cards and safety briefings: without these three records the work of a sheet is not done.

const begun = (world: World) => sheets(world).filter(sheet => Number(sheet.workStatus) >= 70)
/**
 * The status is text of three digits, so `begun` turns it into a number ('070' is 70), while the
 * last step can be compared as it is.
 */
const ended = (sheet: StoredSheet) => sheet.workStatus === '100'
const of = <R extends { rwdId: string }>(records: R[], rwdId: string) =>
  records.filter(record => record.rwdId === rwdId)

// ---- control cards: the technician has drafted one for each sheet

interface StoredCard extends ControlCard {
  /**
   * Ids of the ticked dangers and measures, built from their places in `dangers`: 'd1-0' is the
   * first measure of the second danger.
   */
  ticked: string[]
  operations: KeyOperation[]
  /**
   * An empty list means that the card is still open; the lists, the open records and `startAgain`
   * all go by this.
   */
  acceptances: Acceptance[]
  audit?: { subType: string; remarks: string }
  reopenAsked?: boolean
}
/**
 * The order counts: ids are made from positions, so moving a row would attach stored ticks to
 * another danger.
 */
const dangers: [point: string, ...measures: string[]][] = [
  ['高处坠落', '安全带系在牢固构件上，高挂低用', '转移位置时不得失去保护'],
  ['触电', '核对线路名称和杆号', '验电、挂接地线后方可作业'],
]
/**
 * One card for each sheet, begun or not. The signatures follow the sheet: `rwd-early` has no
 * permit date, so its card lacks both; `rwd-new` is permitted but at '010', so its card has the
 * editor's and waits for the reviewer's; the other two have both.
 */
export const controlCards = part(world =>
  sheets(world).map((sheet, at): StoredCard => ({
    id: `kzk-${sheet.id}`,
    rwdId: sheet.id,
    jobCode: `KZK-${301 + at}`,
    groupLederId: sheet.groupLeder,
    editorSignPath: sheet.lSignDateXk ? earlierSign : undefined,
    reviewerSignPath: begun(world).includes(sheet) ? earlierSign : undefined,
    ticked: ended(sheet) ? ['d0', 'd0-0', 'd0-1', 'd1', 'd1-0', 'd1-1'] : [],
    operations: [{ sort: '1', jobContent: '更换绝缘子', operationProcedureStandard: '销钉齐全，碗口朝向一致' }],
    acceptances: ended(sheet)
      ? [{ jobNo: '1', acceptanceRange: '全部作业点', acceptanceStaff: '吴军', acceptanceRecord: '合格' }]
      : [],
  })),
)
const cardOf = (world: World, id?: string) => controlCards(world).find(card => card.id === id)
/**
 * The card without its ticks, operations and acceptances, which have requests of their own. The
 * manager is looked up on the sheet each time and is undefined once the sheet is deleted.
 */
export function sentCard(world: World, { id, rwdId, jobCode, groupLederId, ...card }: StoredCard) {
  const { editorSignPath, reviewerSignPath } = card
  const ticketManagerId = sheetOf(world, rwdId)?.ticketManagerId
  return { id, rwdId, jobCode, groupLederId, editorSignPath, reviewerSignPath, ticketManagerId }
}

// ---- line cards and briefings: the crew writes them

interface CrewRecord {
  id: string
  rwdId: string
  /**
   * The id that the phone gives a record before the server has one. Seeded records have none, but
   * `store` demands it of each record sent.
   */
  uuid?: string
}
const kinds = ['杆号牌', '色标', '接线方式'].map((name, at) => ({ id: `kind-${at + 1}`, name }))
/**
 * Only `rwd-work` and `rwd-ended` are far enough to have one. Both have a tower signature, but the
 * card of `rwd-work` lacks that of the person in charge and so counts as open.
 */
export const lineCards = part(world =>
  begun(world).map((sheet): CrewRecord & LineCard & { towerSigns: string[] } => ({
    id: `sbk-${sheet.id}`,
    rwdId: sheet.id,
    runRodNum: sheet.equipName,
    date: sheet.planStartDate,
    identifyItem: '双重名称与杆号',
    idFlag: '01',
    workLineType: 'kind-1',
    uploadPath: 'img/photo.jpg',
    towerSigns: [earlierSign],
    jobChargeSignpath: ended(sheet) ? earlierSign : undefined,
  })),
)

/**
 * `isCheckBzbhId` holds the ids of the chosen control cards in one text, separated by commas.
 */
type StoredBriefing = CrewRecord &
  NonNullable<Briefing['workSafeDeliveryRecord']> &
  Pick<Briefing, 'workPersonDivisionArr'> & { isCheckBzbhId?: string; workJobOperationRecordList?: CheckAnswer[] }
const checkList = ['作业人员精神状态良好', '安全工器具合格、齐全', '清楚带电部位和危险点'].map((content, at) => ({
  id: `check-${at + 1}`,
  content,
}))
/**
 * The briefing of the running sheet has the first of three signatures, so the crew's is the next
 * one due. For a sheet that has not ended the last spread adds nothing.
 */
export const briefings = part(world =>
  begun(world).map((sheet): StoredBriefing => ({
    id: `aqjd-${sheet.id}`,
    rwdId: sheet.id,
    lineName: sheet.equipName,
    isCheckBzbhId: `kzk-${sheet.id}`,
    safeFlag: '01',
    gzpFlag1: '01',
    workPersonDivisionArr: [{ workContent: '塔上作业', workUser: '马林' }],
    workJobOperationRecordList: checkList.map(({ id }) => ({ textId: id, oflag: '01', remarks: '' })),
    jdrSignPath: earlierSign,
    ...(ended(sheet) && { jsjdrSignPath: earlierSign, fzrSignPath: earlierSign }),
  })),
)
const cardNumbers = (world: World, rwdId: string) =>
  of(controlCards(world), rwdId).map(({ id, jobCode }) => ({
    id,
    jobCode,
    ticketCode: sheetOf(world, rwdId)?.ticketCode,
  }))

/** Stores a new record, or changes the stored one with the same id, be it the server's or the phone's. */
function store<R extends CrewRecord>(world: World, records: R[], sent: R, fresh: Partial<R> = {}) {
  // A phone that sends a new record twice still has no id for it, so the uuid finds the first copy
  // and no duplicate arises. A missing uuid could match a seeded record here, but the next line
  // refuses it before anything is changed.
  const old = records.find(record => (sent.id ? record.id === sent.id : record.uuid === sent.uuid))
  if (!sheetOf(world, sent.rwdId) || !sent.uuid || (sent.id && !old)) return no('保存失败：记录不存在')
  const id = old?.id ?? world.newId()
  // Fields that were not sent, such as signatures given earlier, stay as they are. `id` comes last
  // so that an empty one from the phone cannot replace the real one. For a new record `fresh`
  // comes first and gives way to what was sent.
  if (old) Object.assign(old, sent, { id })
  else records.push({ ...fresh, ...sent, id })
  // The phone learns the record's id from this answer and can send it with the next save.
  return yes({ msg: id })
}
/** A box that is not ticked is not sent. */
export const noTicks = Object.fromEntries(
  [1, 2, 3].flatMap(at => [`gzpFlag${at}`, `rwdFlag${at}`]).map(name => [name, '']),
)

/**
 * Lists what keeps a sheet's work from being finished, by kind. A control card needs an
 * acceptance, a briefing its three signatures, a line card one tower signature and that of the
 * person in charge. Having no briefing or no line card at all counts as open too.
 */
export function openCards(world: World, { id: rwdId }: StoredSheet) {
  const open = (pageType: string, records: CrewRecord[]) => records.map(({ id }) => ({ pageType, id, rwdId }))
  // Nothing written yet gives one entry with an empty id and a page type of its own, so '03'
  // stands for a missing briefing where '02' is an unsigned one.
  const unwritten = (pageType: string, records: CrewRecord[]) => (records.length ? [] : [{ pageType, id: '', rwdId }])
  const heldBriefings = of(briefings(world), rwdId)
  const lines = of(lineCards(world), rwdId)
  const unaccepted = of(controlCards(world), rwdId).filter(card => !card.acceptances.length)
  const unsignedBriefings = heldBriefings.filter(one => !(one.jdrSignPath && one.jsjdrSignPath && one.fzrSignPath))
  const unsignedLines = lines.filter(line => !(line.towerSigns.length && line.jobChargeSignpath))
  return {
    control: open('01', unaccepted),
    briefing: [...open('02', unsignedBriefings), ...unwritten('03', heldBriefings)],
    line: [...open('04', unsignedLines), ...unwritten('05', lines)],
  }
}
// Runs when the module is loaded. `getWwcZywb` calls whatever is registered here, so the sheets
// need not import the cards.
openTexts.push((world, sheet) => Object.values(openCards(world, sheet)).flat())

export const answers: Answers = {
  'POST /jxWorkTask/getZykzkCondition': conditions,
  'POST /jxWorkTask/getZykzkListPage'(params, world) {
    // An unknown sheet, or one outside the station and dates searched for, gives an empty page and
    // no refusal.
    const sheet = sheetOf(world, params.rwdId)
    const cards = sheet && found(sheet, params) ? of(controlCards(world), sheet.id) : []
    // '02' asks for the accepted cards; any other flag gives those not accepted yet.
    const rows = cards.filter(card => !!card.acceptances.length === (params.statusFlag === '02'))
    return page(
      rows.map(card => sentCard(world, card)),
      params.pageNo,
      params.pageSize,
    )
  },
  'POST /User/getZykzkListMessage'({ id }, world) {
    const card = cardOf(world, id)
    return card ? yes(sentCard(world, card)) : no('控制卡不存在')
  },
  'POST /jxWorkTask/getZykzkData'({ idValue, workTaskId }, world) {
    const [card, sheet] = [cardOf(world, idValue), sheetOf(world, workTaskId)]
    if (!card || !sheet) return no('控制卡不存在')
    // Handed out by position to the members: the first of the sheet's `ids` gets the first task.
    // The seeded crews have three members, one for each.
    const work = ['塔上作业', '地面配合', '安全监护']
    return yes({
      personDivisionList: membersOf(world, sheet).map((one, at) => ({ workUser: one.empName, workContent: work[at] })),
      keyOperationList: card.operations,
      jobcordAcceptanceList: card.acceptances,
      workJobControlCard: sentCard(world, card),
      planWorkTicket: { ticketCode: sheet.ticketCode, lineName: sheet.equipName },
    })
  },
  'POST /jxWorkTask/getZykzkDanger'({ idValue }, world) {
    const ticked = cardOf(world, idValue)?.ticked ?? []
    const measure = (id: string, content: string) => ({
      id,
      content,
      workJobOperationRecord: ticked.includes(id) ? { oflag: '01' } : null,
    })
    // Each danger gets its ticks through its measures; an unknown card still lists them all, with
    // none ticked.
    const danger = dangers.map(([content, ...measures], at): DangerPoint => ({
      id: `d${at}`,
      content,
      contents: measures.map((text, place) => measure(`d${at}-${place}`, text)),
    }))
    return yes({ danger })
  },
  'POST /jxWorkTask/zykzkSave'(_params, world, { json }) {
    const card = cardOf(world, json.workJobControlCard?.id)
    if (!card || !json.ids) return no('保存失败：控制卡不存在')
    // The three lists replace the stored ones whole, so the sender must send the full state. Once
    // the acceptances are not empty the card is no longer open.
    card.ticked = json.ids
    card.operations = json.workKeyOperationSchedule
    card.acceptances = json.workJobcordAcceptanceRecord
    return yes()
  },
  'POST /jxWorkTask/checkSave'({ id, subType, remarks }, world) {
    const card = cardOf(world, id)
    if (!card || !remarks) return no('审核失败：缺少控制卡或审核意见')
    card.audit = { subType, remarks }
    return yes()
  },
  'POST /jxWorkTask/startAgain'({ id }, world) {
    const card = cardOf(world, id)
    // Reopening can be asked for once, and only for an accepted card. The request is just noted;
    // the acceptances stay.
    if (!card?.acceptances.length || card.reopenAsked) return no('申请失败：控制卡未验收，或已申请过重开')
    card.reopenAsked = true
    return yes()
  },
  'POST /jxWorkTask/updateBusiness'({ businessTable, businessId, businessField, businessContent }, world) {
    const card = cardOf(world, businessId)
    if (!card || businessTable !== 'work_job_control_card' || businessField !== 'jobCode') return no('修改失败')
    card.jobCode = businessContent
    return { status: '0', flag: '修改成功' }
  },

  'POST /jxWorkTask/workLineTypeList': ({ type }) => (type === 'WORK_LINE_TYPE' ? yes(kinds, '1') : no('没有该字典')),
  'POST /jxWorkTask/getXlsbkDetail'({ id }, world) {
    const card = lineCards(world).find(one => one.id === id)
    if (!card) return no('识别卡不存在')
    // The tower signatures are stored as bare paths but sent apart from the card, each wrapped in
    // an object.
    const { towerSigns, ...workLineIdCard } = card
    return yes({ workLineIdCard, wlist: towerSigns.map(signPath => ({ signPath })), workLineTypeList: kinds })
  },
  'POST /jxWorkTask/xlsbkSave': (_params, world, { json }) =>
    json.runRodNum ? store(world, lineCards(world), json, { towerSigns: [] }) : no('保存失败：缺少运行杆号'),

  'POST /jxWorkTask/findCheckData'({ rwdId }, world) {
    const sheet = sheetOf(world, rwdId)
    if (!sheet) return no('任务单不存在')
    const jCodeList = cardNumbers(world, rwdId).map(card => ({ ...card, isCheck: false }))
    return yes({ workTaskList: { equipName: sheet.equipName }, checkList, jCodeList })
  },
  'POST /jxWorkTask/getAqjdDetail'(params, world) {
    const briefing = briefings(world).find(one => one.id === params.id)
    if (!briefing) return no('交底记录不存在')
    // What is left after the named fields is the delivery record itself. Without chosen cards the
    // text '' splits into one empty id, which no control card has, so `jCodeList` is empty.
    const { id, rwdId, isCheckBzbhId = '', workPersonDivisionArr, workJobOperationRecordList, ...record } = briefing
    return yes({
      id,
      rwdId,
      workSafeDeliveryRecord: record,
      jCodeList: cardNumbers(world, rwdId).filter(card => isCheckBzbhId.split(',').includes(card.id)),
      workPersonDivisionArr,
      safeData: { workJobOperationRecordList },
    })
  },
  'POST /jxWorkTask/aqjdSave': (_params, world, { json }) => store(world, briefings(world), { ...noTicks, ...json }),
}
