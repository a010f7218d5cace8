/*
 * Serves two kinds of card, training and work safety, through one set of handlers for counting,
 * listing, reading and saving. A Kind tells these handlers where the cards live, which tab a card
 * belongs to and when it is complete. The sample cards are built from one group task choice, and
 * saves change the stored arrays in place. A card that has reached tab 3 can no longer be saved
 * over. Numbers for new cards of both kinds come from one counter.
 */
import type { Card } from '@/modules/maintenancecloud/cards/card'
import { type Handler, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { part, type World } from '../world'
import { cloudId, groupTaskChoices, overhaul, sampleSignature } from './papers'

addMenus('检修票卡', 1020, ['现场培训卡', 'trainingList'], ['作业安全控制卡', 'workSafetyList'])

const dictWayList = ['口头提问', '现场操作', '书面考试'].map(dictLabel => ({ dictLabel }))
const workers = (world: World, sign64Url?: string) =>
  ['u-zhouqiang', 'u-malin'].map(id => ({ userId: cloudId(id), userName: world.person(id)!.empName, sign64Url }))
const teamNameList = ['检修一组', '检修二组', '带电作业组'].map((teamName, at) => ({
  bzCyTeamId: `bz-${at + 1}`,
  teamName,
}))
const workContentList = [{ workContent: '登塔更换金具' }, { workContent: '地面配合与监护' }]
/**
 * The digits in kinds are the jxType values a measure applies to: '23' is found for 2 and 3 but
 * not for 1.
 */
const measures = [
  ['高处坠落', '登塔前检查脚钉，全程使用安全带和后备保护绳', '123'],
  ['物体打击', '工器具用绳索传递，作业点正下方不得站人', '123'],
  ['感应电伤人', '接触导线前加挂个人保安线', '1'],
  ['触电', '与带电体保持安全距离，设专人监护', '23'],
  ['误登杆塔', '登塔前核对线路名称、杆号和色标', '123'],
].map(([riskTypeName, safetyMeasure, kinds], at) => ({ id: `measure-${at + 1}`, riskTypeName, safetyMeasure, kinds }))

/**
 * Both sample sets rest on the choice at index 1, sheet-2 of ticket JX2026004, so groupTaskChoices
 * must give at least two. Its startTime ends in 08:00, and the added ':00' supplies the seconds.
 */
function ofTask(world: World) {
  const task = groupTaskChoices(world)[1]
  const { groupTaskId, lineId, lineName, deptId, jxDeptName: deptName } = task
  return { task, card: { groupTaskId, lineId, lineName, deptId, deptName, writeDate: `${task.startTime}:00` } }
}
export const trainingCards = part((world): Card[] => {
  const { task, card } = ofTask(world)
  const common = (sign?: string): Card => ({
    ...card,
    groupTaskCode: task.ticketCode,
    trainingTeam: task.taskTeamName,
    trainingLeader: task.teamLeader,
    trainingLeaderName: task.teamLeaderName,
    auditUserId: task.workLeader,
    auditUserName: task.workLeaderName,
    trainingUserNames: task.taskMembers,
    trainingContentList: [{ sortOrder: 1, trainingContent: '防振锤的安装距离与紧固要求', checkWay: '口头提问' }],
    trainingUserList: workers(world, sign),
    auditUser64Sign: sign,
  })
  return [
    { id: 'training-1', trainingCardNumber: 'PX002', status: '1', ...common() },
    { id: 'training-2', trainingCardNumber: 'PX001', status: '3', ...common(sampleSignature) },
  ]
})
export const safetyCards = part((world): Card[] => {
  const { task, card } = ofTask(world)
  const { jxType, workLeader, workLeaderName, teamLeader, teamLeaderName, startTime, endTime } = task
  const [{ id: safetyId, riskTypeName: safetyName, safetyMeasure: keepMeasures }] = measures
  const risk = { safetyId, safetyName, keepMeasures, personChargeId: teamLeader, personChargeName: teamLeaderName }
  const leader = { workUserIds: teamLeader, workUserNames: teamLeaderName }
  // The card number joins the ticket code, two zeros and no, as in JX2026004001 for the first
  // card.
  const numbered = (no: number, safetyType: string, status: string): Card => ({
    ...card,
    id: `safety-${no}`,
    safetyCardNumber: `${task.ticketCode}00${no}`,
    workName: task.lineName,
    workTicketNumber: task.ticketCode,
    workTeam: task.taskTeamName,
    safetyType,
    status,
    jxType,
    workLeader,
    workLeaderName,
    teamLeader,
    teamLeaderName,
    startTime,
    endTime,
  })
  const single = (sign?: string): Card => ({
    riskAnalysisList: [{ ...risk, safetyType: '1' }],
    personnelDivisionList: workContentList.map(content => ({ ...content, ...leader })),
    safetyUserList: workers(world, sign),
    teamLeader64Sign: sign,
    auditUser64Sign: sign,
  })
  const several: Card = {
    dangerRiskList: [{ ...risk, safetyType: '2' }],
    personnelDivisionList: [{ workTeamNames: '检修一组', ...leader, startTimeStr: startTime, endTimeStr: endTime }],
    teamLeader64Sign: sampleSignature,
  }
  return [
    { ...numbered(1, '1', '1'), ...single() },
    { ...numbered(2, '2', '1'), ...several },
    { ...numbered(3, '1', '3'), ...single(sampleSignature) },
  ]
})
const numbers = part(() => ({ last: 3 }))
/**
 * Asking for a number uses it up even when no card is saved. The count starts at 3, so a training
 * card first gets PX004, and a safety card asked for next gets 005.
 */
const nextNumber = (world: World) => String(++numbers(world).last).padStart(3, '0')

interface Kind {
  all(world: World): Card[]
  tabName: string
  tabOf(card: Card): string | undefined
  whole(card: Card): unknown
}
function handlers({ all, tabName, tabOf, whole }: Kind) {
  const on = (tab: string, userId: string, world: World) =>
    world.person(userId) ? all(world).filter(card => tabOf(card) === tab) : []
  // Rows leave out keys ending in List or Sign, such as trainingUserList and auditUser64Sign,
  // which the detail still carries.
  const asRow = (card: Card) => Object.fromEntries(Object.entries(card).filter(([key]) => !/(List|Sign)$/.test(key)))
  const cardOf = (world: World, id?: string) => all(world).find(card => card.id === id)
  return {
    counts: ({ kvdUserId }, world) =>
      yes(Object.fromEntries(['1', '2', '3'].map(tab => [`num${tab}`, on(tab, kvdUserId, world).length]))),
    list: ({ [tabName]: tab, kvdUserId, pageNum, pageSize }, world) =>
      yes(page(on(tab, kvdUserId, world).map(asRow), pageNum, pageSize).t.list),
    detail: ({ id }, world) => (cardOf(world, id) ? yes({ ...cardOf(world, id), dictWayList }) : no('记录不存在', '1')),
    save(_params, world, { json: { kvdUserId, ...sent } }) {
      const stored = cardOf(world, sent.id)
      // The stored card is tested, not the sent one, so the save that finishes a card still
      // passes.
      if (stored && tabOf(stored) === '3') return no('该卡已完成', '1')
      // Merging comes before the check, so a partial post is enough when the stored card holds the
      // rest.
      const card: Card = { ...stored, ...sent }
      if (!kvdUserId || !card.groupTaskId || !whole(card)) return no('信息不完整', '1')
      // An existing card is updated in place. A new one goes to the front, and its new id replaces
      // any sent id that matched no card.
      if (stored) Object.assign(stored, card)
      else all(world).unshift({ ...card, id: world.newId() })
      return yes()
    },
  } satisfies Record<string, Handler>
}
const training = handlers({
  all: trainingCards,
  tabName: 'trainingCardStatus',
  tabOf: card => card.status,
  // A training card can be saved in status 3 only with the auditor's signature.
  whole: card => card.trainingCardNumber && (card.status !== '3' || card.auditUser64Sign),
})
const safety = handlers({
  all: safetyCards,
  tabName: 'workSafetyCardStatus',
  tabOf(card) {
    // The work leader's signature alone finishes a safety card; status 3 does not. The sample
    // safety-3 lacks that signature and so shows on tab 2, as does safety-2 because of its type.
    if (card.workLeader64Sign) return '3'
    return card.status === '1' && card.safetyType === '1' ? '1' : '2'
  },
  whole: card => card.safetyCardNumber && card.safetyType && card.status,
})

export const cloudAnswers = overhaul({
  trainingCardNumber: training.counts,
  trainingCardList: training.list,
  trainingCardDetail: training.detail,
  saveTrainingCard: training.save,
  trainingCardNo: (_params, world) => yes({ trainingCardNumber: `PX${nextNumber(world)}`, dictWayList }),
  trainingUser: ({ groupTaskId }, world) => (groupTaskId ? yes(workers(world)) : no('缺少任务单', '1')),

  workSafetyCardNumber: safety.counts,
  workSafetyCardList: safety.list,
  workSafetyCardDetail: safety.detail,
  saveWorkSafetyCard: safety.save,
  workSafetyCardNo: (_params, world) => yes({ safetyCardNumber: nextNumber(world) }),
  workSafetyUser: ({ groupTaskId, proInfoId }, world) =>
    groupTaskId
      ? yes({ teamUserList: workers(world), teamNameList, workContentList: proInfoId ? workContentList : [] })
      : no('缺少任务单', '1'),
  getSafetyMeaslesList({ jxType, name = '', pageNum, pageSize }) {
    // Both filters must hold. For jxType 1, four of the five measures pass the first one, all but
    // the one with kinds '23'.
    const found = measures.filter(({ kinds, riskTypeName }) => kinds.includes(jxType) && riskTypeName.includes(name))
    // The kinds member is only for searching and is stripped; each measure then becomes a group of
    // its own.
    const groups = found.map(({ kinds: _, ...measure }) => ({ jdProMeasuresList: [measure] }))
    return yes(page(groups, pageNum, pageSize).t.list)
  },
})
