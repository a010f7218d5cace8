import { stepsAt } from '@/kit/paper/paperSteps'
import type { Card } from './requests'

export const title = '工作现场监督卡'
export const submitting = '正在保存中,请稍后...'
export const unsigned = '请签名之后进行保存!'
/** The request of the cards' list, and the name that its tab travels by. */
export const cardList = { list: 'dgDwRecordList', tab: 'dgwAppStatus' }

export const cardFacts = (card: Card) =>
  [
    ['线路', card.lineName],
    ['类型', card.jdkTypeName],
    ['检查人员', card.dwCheckUserName],
    ['检查时间', card.checkDateStr],
    ['风险等级', card.riskLevelName],
    ['工作负责人', card.workLeaderName],
    ['工作班组', card.workTeam && `${card.workTeam}（${card.workTeamUserNums ?? '-'}人）`],
    ['编号', card.jdkNumber],
  ] as const

/** The card's steps: `at` is the index of the one that it waits for, `mine` says whether that is the user's. */
export function cardSteps(card: Card, { at, mine }: { at: number; mine: boolean }) {
  const steps = [
    { name: '检查签名', who: card.dwCheckUserName },
    { name: '确认签名', who: card.workLeaderName ?? '工作负责人' },
  ]
  return stepsAt(steps, at, mine)
}

/** Good only when all items have passed. */
export const resultTone = ({ checkResult }: Card) => (String(checkResult) === '1' ? 'good' : 'bad')
