/**
 * How far a paper is that several people sign in turn:
 *
 *     const steps = stepsAt([{ name: '填写', who: '李伟' }, { name: '审核', who: '班长' }], 1)
 *     <PaperSteps :steps /> // ✓ 填写 李伟, 2 审核 班长, and over them: 等待 班长 审核
 */
export interface PaperStep {
  name: string
  /** Who has done it, or whose it is: a person, else a role. */
  who?: string
  state: 'done' | 'now' | 'later'
  /** It waits for the user himself. */
  mine?: boolean
}

/** The steps of a paper of which `at` have been done; `mine`: the next one waits for the user. */
export const stepsAt = (steps: readonly Pick<PaperStep, 'name' | 'who'>[], at: number, mine = false) =>
  steps.map((step, place): PaperStep => ({
    ...step,
    state: place < at ? 'done' : place === at ? 'now' : 'later',
    mine: mine && place === at,
  }))

/** How it stands, in one line: for a paper's head, and for its row in a list. */
export function whoseTurn(steps: readonly PaperStep[]) {
  const now = steps.find(step => step.state === 'now')
  if (!now) return steps.every(step => step.state === 'done') ? '已完成' : '未开始'
  return now.mine ? `轮到您：${now.name}` : `等待${now.who ? ` ${now.who} ` : ''}${now.name}`
}
