/*
 * Answers requests about supervision cards from one list per world, which starts with a single
 * card and which saving changes in place. Lists, counts and details read that same list, so a
 * saved card shows up in all of them at once. Checklists are built afresh for the asked work type,
 * each with a new card number from a counter.
 */
import type { Card } from '@/modules/maintenancecloud/supervision/requests'
import { part, type World } from '../world'
import { cloudId, done, groupTaskChoices, overhaul, refused, sampleSignature, tabbed } from './papers'

const types = [
  { dictLabel: '停电检修', dictValue: '1' },
  { dictLabel: '带电作业', dictValue: '2' },
]
const checklist = (jdkType: string) =>
  Object.entries({
    工作票: ['工作票已签发并许可', '工作班成员已确认签名'],
    安全措施:
      jdkType === '2' ? ['绝缘工具试验合格', '已退出线路重合闸'] : ['已验电并装设接地线', '登高人员正确使用安全带'],
  }).map(([projectName, contents]) => ({ projectName, jdContentList: contents.map(content => ({ content })) }))

export const supervisionCards = part((world): Card[] => {
  // Takes the second group task choice, so at least two must exist or this destructuring throws.
  const { groupTaskId, ticketCode, workLeader, workLeaderName, lineName, taskTeamName } = groupTaskChoices(world)[1]
  // In each project the first item gets '1' and the later ones '0', which goes with the partly
  // passed result below.
  const dgwProjectList = checklist('1').map(project => ({
    ...project,
    jdContentList: project.jdContentList.map((item, at) => ({ ...item, checkResult: at ? '0' : '1' })),
  }))
  const checked = { checkResult: '2', checkResultName: '部分合格', dwCheckUserName: '刘洋', dgwProjectList }
  const time = `${new Date().toLocaleDateString('sv')} 09:10:00`
  const signed = {
    signDgwUrl: sampleSignature,
    dwCheckUserSign: sampleSignature,
    dwSignDateStr: time,
    checkDateStr: time,
  }
  const task = { groupTaskId, groupTaskName: `${ticketCode}-1`, workLeader, workLeaderName, lineName }
  const team = { workTeam: taskTeamName, workTeamUserNums: 2 }
  const card = { id: 'jdk-1', jdkNumber: 'JDK001', jdkTypeName: '停电检修', jdStatus: '1' }
  return [{ ...card, ...task, ...team, ...checked, ...signed }]
})
/**
 * The first card already has JDK001, so counting starts at 1 and the next checklist gets JDK002.
 */
const numbers = part(() => ({ last: 1 }))
/**
 * While `jdStatus` is '1' the card yields its `workLeader`; in any other status it yields nobody.
 */
const tabs = tabbed(supervisionCards, card => (card.jdStatus === '1' ? [card.workLeader] : undefined))
const cardOf = (world: World, id?: string) => supervisionCards(world).find(card => card.id === id)

export const cloudAnswers = overhaul({
  dgDwRecordStatusNumbs: ({ kvdUserId }, world) => done(tabs.counts(kvdUserId, world)),
  dgDwRecordList: (params, world) => ({
    ...done(tabs.rows(params.dgwAppStatus, params, world)),
    userId: cloudId(params.kvdUserId),
  }),
  dgwJdkType: () => done(types),
  gdwJdProjectList: ({ jdkType }, world) => ({
    ...done(checklist(jdkType)),
    jdkNumber: `JDK${String(++numbers(world).last).padStart(3, '0')}`,
  }),
  dgDwRecordDetail: ({ id }, world) => (cardOf(world, id) ? done(cardOf(world, id)) : refused('记录不存在')),
  saveDgwRecord(_params, world, { json }) {
    const card = json as Card
    const stored = cardOf(world, card.id)
    // A signed card with status '2' is merged into the stored object, so the list needs no change.
    // One with status '1' becomes a new entry at the front, its sent id overridden by a fresh one
    // because `id` is spread last.
    if (card.jdStatus === '2' && stored && card.workLeaderSign) Object.assign(stored, card)
    else if (card.jdStatus === '1' && card.groupTaskId && card.dwCheckUserSign && card.jdkNumber)
      supervisionCards(world).unshift({ ...card, id: world.newId() })
    else return refused('信息不完整')
    return done()
  },
})
