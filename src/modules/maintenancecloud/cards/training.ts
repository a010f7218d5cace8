import { context } from '@/core/context'
import { choose } from '@/core/feedback'
import { asList } from '@/core/locals'
import { enterInto } from '@/kit/form/entries'
import { repeated } from '@/kit/form/repeated'
import { type GroupTaskChoice, pickGroupTask } from '../groupTasks'
import { type Card, readForCards, type Signer } from './card'
import { type CardKind, cardScreen, noPeople, noTask, rowQuestion, type Slot, stageOf, unsigned } from './cardScreen'
import { trainingSteps } from './lists'

function points(card: () => Card) {
  async function chooseWay() {
    const ways = asList(card().dictWayList).map(way => ({ text: way.dictLabel }))
    const way = ways[(await choose('考核方式', ways, '离开')) ?? -1]
    return way && { checkWay: way.text }
  }
  return repeated<Card>({
    key: 'trainingContentList',
    label: '培训内容',
    fields: [
      { key: 'trainingContent', label: '内容', type: 'area' },
      { key: 'checkWay', label: '考核方式', choose: chooseWay },
    ],
    question: rowQuestion,
    changed({ trainingContentList }) {
      trainingContentList?.forEach((point, at) => Object.assign(point, { sortOrder: at + 1 }))
    },
  })
}

/** The status of a card that both have signed. */
const complete = '3'
const trainer: Slot = { label: '培训人', key: 'trainingLeader64Sign' }
const inCharge: Slot = { label: '负责人', key: 'auditUser64Sign' }
const signedSoFar = (card: Card) => (card.trainingLeader64Sign ? [trainer] : [])

const shown = (card: () => Card): CardKind => ({
  title: '检修现场培训卡',
  list: 'trainingList',
  detail: 'trainingCardDetail',
  save: 'saveTrainingCard',
  steps: trainingSteps,
  facts: now => [
    ['线路', now.lineName],
    ['检修单位', now.deptName],
    ['培训班组', now.trainingTeam],
    ['培训人', now.trainingLeaderName],
    ['参加人员', now.trainingUserNames],
    ['填写时间', now.writeDate],
    ['编号', now.trainingCardNumber],
    ['工作票号', now.groupTaskCode],
  ],
  rows: [points(card)],
  signers: { key: 'trainingUserList', label: '参加人员签名', title: '培训人签名' },
  slots: now => [...signedSoFar(now), inCharge],
  saves: () => [],
  body: ({ dictWayList: _, ...now }) => now,
  gaps: (now, target) => [
    unsigned(target === complete && !now.auditUser64Sign),
    noTask(now),
    [!now.trainingContentList?.length, '请选择培训内容!'],
  ],
})

async function begin(card: Card) {
  if (card.trainingCardNumber) return true
  const numbered = await readForCards<Card>('trainingCardNo')
  if (!numbered) return false
  const { trainingCardNumber, dictWayList } = numbered
  Object.assign(card, { status: card.status ?? '1', trainingCardNumber, dictWayList })
  return true
}
async function takeTask(card: Card, task: GroupTaskChoice) {
  enterInto(card, {
    groupTaskCode: task.ticketCode,
    trainingTeam: task.taskTeamName,
    trainingLeader: task.teamLeader,
    trainingLeaderName: task.teamLeaderName,
    auditUserId: task.workLeader,
    auditUserName: task.workLeaderName,
    trainingUserNames: task.taskMembers,
  })
  const trainees = await readForCards<Signer[]>('trainingUser', { groupTaskId: task.groupTaskId })
  if (!trainees) return void noPeople()
  if (card.groupTaskId === task.groupTaskId) enterInto(card, { trainingUserList: asList(trainees) })
}

export const trainingFormCtrl = ({ item }: { item?: Card | null }) =>
  cardScreen(item, card => ({
    ...shown(card),
    slots: now =>
      stageOf(now) === '1'
        ? [{ ...trainer, title: '培训人签名' }]
        : [...signedSoFar(now), { ...inCharge, title: '负责人签名' }],
    saves: now =>
      stageOf(now) === '1'
        ? [
            { label: '暂存', status: '1' },
            { label: '提交负责人', status: '2' },
          ]
        : [{ label: '完成', status: complete }],
    form: { begin, takeTask, pickTask: () => pickGroupTask(() => ({ kvdUserId: context.user.id })) },
  }))

export const trainingDetailCtrl = ({ item }: { item: Card }) => cardScreen(item, shown)
