// No server is known to speak these: see docs/servers/.

/** The list of safety cards, named like that of the training cards. */
export const safetyList = { list: 'workSafetyCardList', counts: 'workSafetyCardNumber', tab: 'workSafetyCardStatus' }

export interface TrainerSignature {
  /** Given while the trainees sign. It has a member of its own, so that it cannot pass for the person in charge's. */
  trainingLeader64Sign?: string
}
/** What is typed into a training point. */
export interface PointTexts {
  trainingContent?: string
}
/** What a task's work content says. */
export interface WorkContent {
  workContent?: string
}
