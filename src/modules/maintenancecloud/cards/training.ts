import { context } from '@/core/context'
import { choose, loading } from '@/core/feedback'
import { asList } from '@/core/locals'
import { enterInto, repeated } from '@/kit/form'
import { orNothing } from '@/kit/load'
import { cloudRead } from '../cloud'
import { type GroupTaskChoice, pickGroupTask } from '../groupTasks'
import { type Card, type Signer } from './card'
import { type CardKind, isWithCrew, noPeople, noTask, rowQuestion, type Slot, unsigned } from './cardKind'
import { cardScreen } from './cardScreen'
import { trainingSteps } from './lists'

function points(card: () => Card) {
  async function chooseWay() {
    // the ways come with the number
    if (!card().trainingCardNumber) await loading(() => renumber(card()))
    const ways = asList(card().dictWayList).map(way => ({ text: way.dictLabel }))
    const at = await choose('考核方式', ways, '离开')
    return at === undefined ? undefined : { checkWay: ways[at].text }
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

/** The status of a card that the person in charge has signed. */
const complete = '3'
const trainer: Slot = {
  label: '培训人',
  key: 'trainingLeader64Sign',
  whose: card => ({ id: card.trainingLeader, name: card.trainingLeaderName }),
}
const inCharge: Slot = {
  label: '负责人',
  key: 'auditUser64Sign',
  whose: card => ({ id: card.auditUserId, name: card.auditUserName }),
}
/** The trainer need not sign: if he has not, his signature is left out. */
const trainerIfSigned = (card: Card) => (card.trainingLeader64Sign ? [trainer] : [])

/** What training cards have of their own, as their detail needs it: there nothing is filled in, signed or saved. */
const trainingKind = (current: () => Card): CardKind => ({
  title: '检修现场培训卡',
  list: 'trainingList',
  detail: 'trainingCardDetail',
  save: 'saveTrainingCard',
  steps: trainingSteps,
  facts: card => [
    ['线路', card.lineName],
    ['检修单位', card.deptName],
    ['培训班组', card.trainingTeam],
    ['培训人', card.trainingLeaderName],
    ['参加人员', card.trainingUserNames],
    ['填写时间', card.writeDate],
    ['编号', card.trainingCardNumber],
    ['工作票号', card.groupTaskCode],
  ],
  rows: [points(current)],
  // trainer and trainees sign under the same title
  signers: { key: 'trainingUserList', label: '参加人员签名', title: '培训人签名' },
  slots: card => [...trainerIfSigned(card), inCharge],
  saves: () => [],
  body: ({ dictWayList: _, ...card }) => card,
  gaps: (card, target) => [
    unsigned(target === complete && !card.auditUser64Sign),
    noTask(card),
    [!card.trainingContentList?.length, '请选择培训内容!'],
  ],
})

async function renumber(card: Card) {
  const numbered = await cloudRead<Card>('trainingCardNo')
  if (!numbered) return false
  const { trainingCardNumber, dictWayList } = numbered
  Object.assign(card, { status: card.status ?? '1', trainingCardNumber, dictWayList })
  return true
}
/** Opens without a number too: a card that was begun earlier has one, and goes on without signal. Any other gets it later. */
async function begin(card: Card) {
  if (!card.trainingCardNumber) await orNothing(renumber(card))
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
  const trainees = await cloudRead<Signer[]>('trainingUser', { groupTaskId: task.groupTaskId })
  if (!trainees) return void noPeople()
  if (card.groupTaskId === task.groupTaskId) enterInto(card, { trainingUserList: asList(trainees) })
}

export const trainingFormCtrl = ({ item }: { item?: Card | null }) =>
  cardScreen(item, current => ({
    ...trainingKind(current),
    slots: card =>
      isWithCrew(card)
        ? [{ ...trainer, title: '培训人签名' }]
        : [...trainerIfSigned(card), { ...inCharge, title: '负责人签名' }],
    saves: card =>
      isWithCrew(card)
        ? [
            { label: '暂存', status: '1' },
            { label: '提交负责人', status: '2' },
          ]
        : [{ label: '完成', status: complete }],
    form: { begin, renumber, takeTask, pickTask: () => pickGroupTask(() => ({ kvdUserId: context.user.id })) },
  }))

export const trainingDetailCtrl = ({ item }: { item: Card }) => cardScreen(item, trainingKind)
