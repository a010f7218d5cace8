import { phone } from '@/plugins/phone'
import { vibrateNative } from '@/plugins/shell'
import { context } from './context'
import { http, httpBare, ok } from './http'

/** When it fails, the work that it accompanies goes on. */
const unimportant = (work: Promise<unknown>): Promise<void> =>
  work.then(
    () => {},
    failure => console.warn(failure),
  )

/** What the user has set for a kind of notice, by its code. */
export const openInform = async (code: string, userId: string) =>
  (await http<number | string>({ method: 'post', url: '/openInform', params: { code, userId } })).t

/** Vibrates when the user has it switched on. */
export const vibrate = (ms: number) => unimportant(askAndVibrate(ms))
async function askAndVibrate(ms: number) {
  const answer = await http<number>({ method: 'post', url: '/sys/shake', params: { userId: context.user.id } })
  if (ok(answer, 1) && String(answer.t) === '1') await vibrateNative(ms)
}
/** Speaks a text when the user has voice prompts switched on. */
export const playVoice = (text: string) => unimportant(askAndSpeak(text))
async function askAndSpeak(text: string) {
  const arePromptsOn = String(await openInform('YYTZTX', context.user.id)) === '0'
  if (!arePromptsOn) return
  const { url } = await httpBare<{ url?: string }>({ method: 'post', url: '/iflytek/speak', params: { content: text } })
  if (url) await phone.play(`${context.serverStaticUrl}/${url}`)
}
