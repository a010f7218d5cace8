import { account, onLogout } from '@/core/context'
import { toast } from '@/core/feedback'
import { ok } from '@/core/http'
import { asList, locals } from '@/core/locals'
import { outbox, sendWaiting } from '@/core/outbox'
import { stack } from '@/core/screens'
import { unlessLost } from '@/kit/load/unlessLost'
import { phone } from '@/plugins/phone'
import { saveAnswer } from './assumed'
import type { Kept } from './paperAnswers'
import { finishedExam, submitPaper } from './requests'

const isOpen = (examId: string) =>
  stack.some(({ name, params }) => name === 'exampaper' && (params.item as { id: string }).id === examId)
/** Papers that the server does not take: they are tried again at the next start. */
const refused = new Set<string>()
onLogout(() => refused.clear())

const prefixOfKept = () => `exam_${account()}_` as const
function keptPapers() {
  const prefix = prefixOfKept()
  return locals.keys().flatMap(key => (key.startsWith(prefix) ? key.slice(prefix.length) : []))
}

/**
 * The exam of a paper that was handed in without an answer, and that the user has left since. He would take the next
 * exam for his old one without his answers, and sit it a second time.
 */
export async function handedInUnheard() {
  for (const id of keptPapers()) {
    const key = `${prefixOfKept()}${id}` as const
    if (!locals.getObject(key).isInDoubt) continue
    const finished = await unlessLost(finishedExam(id, { quiet: true }))
    if (!finished?.rows?.length) continue
    locals.remove(key)
    return finished.rows[0]
  }
}

const isHandedIn = async (id: string) => {
  return !!(await finishedExam(id, { quiet: true })).rows?.length
}
/**
 * Sends the answers that were given without signal in a paper that the user has left, and hands it in once its time is
 * up. An open paper does both itself.
 */
export async function sendLeftPapers() {
  const prefix = prefixOfKept()
  for (const id of keptPapers()) {
    const key = `${prefix}${id}` as const
    if (phone.isCutOff() || isOpen(id) || refused.has(id)) continue
    await sendAnswers(key)
    const { deadline = Infinity, unsent = [] } = locals.getObject(key)
    if (isOpen(id)) continue
    if (deadline < Date.now()) await handIn(id, key)
    // an answer that the server refuses may be one of a paper that was handed in from elsewhere
    else if (unsent.length && (await isHandedIn(id))) locals.remove(key)
  }
}
type Key = `exam_${string}`
async function sendAnswers(key: Key) {
  const { unsent, answers = {} } = locals.getObject(key)
  for (const question of asList(unsent)) {
    if (await saveAnswer(question, answers[question], true)) continue
    // read anew: the user may have opened the paper meanwhile, and answered again
    const now = locals.getObject(key) as Kept
    if (now.answers?.[question] !== answers[question]) continue
    locals.setObject(key, { ...now, unsent: now.unsent.filter(other => other !== question) })
  }
}
async function handIn(id: string, key: Key) {
  await sendWaiting()
  // the server takes no photos any more once the paper is handed in
  if (outbox.entries.some(entry => entry.fields.type === 'exam_paper' && !entry.refused)) return
  const isTaken = ok(await submitPaper(id, { quiet: true }), '1')
  if (!isTaken && !(await isHandedIn(id))) return void refused.add(id)
  locals.remove(key)
  if (isTaken) toast('考试时间已到，试卷已提交', 'bottom')
}
