import { riskVoices } from '@/domain/danger/attachments'

export const notSent = '网络不稳定，请重新录音!'
/** The recordings of what was spoken into a text of a case; each goes up at once. */
export const caseVoices = (how: Omit<Parameters<typeof riskVoices>[0], 'when'>) =>
  riskVoices({ ...how, when: 'now', notSent })
