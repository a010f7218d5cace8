import { examHttp, type PaperQuestion, refusalIn } from './requests'

/** The exam's requests that no server is known to speak; see docs/servers/. */

interface Paper {
  /** Seconds that are left of a timed paper. */
  longtime?: number | string
  list?: PaperQuestion[]
}
/** All questions of a paper at once, so that it can be worked on where there is no signal. */
export const getPaper = (id: string) => examHttp<Paper>('get', 'getPaper', { id }, { timeout: 15_000 })
export const saveAnswer = (id: string, anwser: string, quiet: boolean) =>
  refusalIn('saveAnswer', { id, anwser }, '1', { quiet })
