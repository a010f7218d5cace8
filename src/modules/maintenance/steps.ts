import { context } from '@/core/context'
import { confirm, loading, pick, toast } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { orNothing } from '@/kit/load'
import { stepsAt } from '@/kit/paper/paperSteps'
import type { SheetPictures } from './assumed'
import { signRecord, type SignRequest } from './requests/signRequest'
import type { Sheet } from './sheet'
import { askUser, type SheetDetail } from './sheets/requests'

export const leaders = {
  gzrwdfzr: { member: 'ticketManagerId', title: '工作负责人' },
  xzfzr: { member: 'groupLeder', title: '小组负责人' },
} as const
export interface Step {
  code: string
  name: string
  /** Whose it is. The members sign on their group leader's phone. */
  role: keyof typeof leaders
  /** What its signature is called; the work itself has none. */
  content?: string
  /** What the work leader chooses before he signs: by phone ("01"), or in person ("02"). */
  mode?: { key: 'licenseMode' | 'endType'; title: string; texts: readonly [string, string] }
}
const permit = { key: 'licenseMode', title: '许可方式', texts: ['电话许可', '当面许可'] } as const
const end = { key: 'endType', title: '终结方式', texts: ['电话终结', '当面终结'] } as const
/** The steps of a sheet in their order; after the last it has ended. It is the server that moves it on. */
export const steps: readonly Step[] = [
  { code: '010', name: '签发', role: 'gzrwdfzr', content: '工作任务单签发人签名' },
  { code: '020', name: '接收', role: 'xzfzr', content: '小组负责人签名' },
  { code: '030', name: '许可', role: 'gzrwdfzr', content: '许可方式签名', mode: permit },
  { code: '040', name: '确认许可', role: 'xzfzr', content: '许可通过签字' },
  { code: '050', name: '成员签字', role: 'xzfzr', content: '小组成员签字' },
  { code: '070', name: '作业', role: 'gzrwdfzr' },
  { code: '080', name: '终结', role: 'gzrwdfzr', content: '许可人终结签字', mode: end },
  { code: '090', name: '确认终结', role: 'xzfzr', content: '小组负责人终结签字' },
]
export const membersStep = '050'
/** The work itself. */
export const workStep = '070'

/** Whether the sheet waits for the step of that code, and whether that step has been taken. */
export const standsAt = (sheet: Sheet, code: string) => Number(sheet.workStatus) === Number(code)
export const isPast = (sheet: Sheet, code: string) => Number(sheet.workStatus) > Number(code)
/** Whether the user is the sheet's work leader, or its group leader, as `role` says. */
export const leads = (sheet: Sheet, role: Step['role']) => sheet[leaders[role].member] === context.user.id

export function paperSteps(sheet: Sheet & SheetPictures) {
  const at = steps.filter(step => isPast(sheet, step.code)).length
  const named = steps.map(({ code, name, role }) => {
    if (code === membersStep) return { name }
    const signature = asList(sheet.signList).find(({ workStatus }) => workStatus === code)
    return { name, who: signature?.personName ?? leaders[role].title }
  })
  return stepsAt(named, at, at < steps.length && leads(sheet, steps[at].role))
}

/** The step at which a sheet waits for a signature that the user gives, or takes from his members. */
export const signatureDue = (sheet: Sheet) =>
  steps.find(step => step.content && standsAt(sheet, step.code) && leads(sheet, step.role))

/** The members of a sheet's group who still have to sign it; nothing when the server refuses to say. */
export async function membersLeft(rwdId: string) {
  const params = { rwdId }
  const left = await http<{ personName: string }[]>({ method: 'post', url: '/jxgl/getWorkXz', params, timeout: 5000 })
  return ok(left, '0') ? asList(left.t) : undefined
}

export const requestAt = (id: string, { code, content = '' }: Step, member?: string): SignRequest => ({
  id,
  pushType: 'workSign',
  workStatus: code,
  content: member ? `小组成员${member}签字` : content,
  ...(member && { currentUserName: member }),
})

/** Who of a group signs now on its leader's phone: some may still be on the tower. */
export const pickMember = async <M extends { personName: string }>(left: readonly M[]) =>
  left.length > 1 ? pick('现在由谁签名', left, ({ personName }) => personName) : left[0]

/** After these signatures the line is live again, and a wire may have been hung since the end of the work was entered. */
async function isClear(id: string) {
  const answer = await orNothing(loading(() => askUser<SheetDetail>('/User/getGzrwdDetail', { id }, 15_000)))
  const isHanging = answer?.t?.ischaichu === false
  return !isHanging || confirm('提示信息', '您还有接地线未拆除，确认继续签名?', { grave: true })
}
/** Opens the pad for a step of a sheet. `isAsSeen` is that of `signRecord`. */
export async function signStep(
  { id, label }: Pick<SignRequest, 'id' | 'label'>,
  step: Step,
  isAsSeen: (request: SignRequest) => Promise<boolean>,
) {
  if (step.code > workStep && !(await isClear(id))) return
  let name: string | undefined
  if (step.code === membersStep) {
    const left = await loading(() => membersLeft(id))
    if (!left?.length) return toast(left ? '没有待签字的小组成员' : '未取得小组成员，请稍后再试', 'bottom')
    name = (await pickMember(left))?.personName
    if (!name) return
  }
  const request = { ...requestAt(id, step, name), label }
  signRecord(request, { whose: name ? { name } : 'user', isAsSeen: () => isAsSeen(request) })
}
