/**
 * For a paper that several people sign in turn: how far it has come.
 *
 *     const steps = stepsAt([{ name: '填写', who: '李伟' }, { name: '审核', who: '班长' }], 1)
 *     <PaperSteps :steps /> // ✓ 填写 李伟, 2 审核 班长, and over them: 等待 班长 审核
 */
export interface PaperStep {
  name: string
  /** Who has taken the step, or has to take it: a person, or a role where no person is known. */
  who?: string
  state: 'done' | 'now' | 'later'
  /** The step waits for the user himself. */
  mine?: boolean
}

/** The steps of a paper. The first `done` of them have been taken; with `mine` the next one waits for the user. */
export const stepsAt = (steps: readonly Pick<PaperStep, 'name' | 'who'>[], done: number, mine = false) =>
  steps.map((step, place): PaperStep => {
    if (place === done) return { ...step, state: 'now', mine }
    return { ...step, state: place < done ? 'done' : 'later', mine: false }
  })

/** How it stands, in one line: for a paper's head, and for its row in a list. */
export function whoseTurn(steps: readonly PaperStep[]) {
  const now = steps.find(step => step.state === 'now')
  if (!now) return steps.every(step => step.state === 'done') ? '已完成' : '未开始'
  if (now.mine) return `轮到您：${now.name}`
  return now.who ? `等待 ${now.who} ${now.name}` : `等待${now.name}`
}
