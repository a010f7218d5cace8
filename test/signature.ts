import { settled, shownScreen } from './client'

export const drawing = 'data:image/png;base64,AA=='
/** Signs on the pad that lies on top, and answers what came of it; nothing when the drawing stays on the pad. */
export async function signOnTop() {
  const pad = shownScreen()!
  const outcome: string | undefined = await pad.params.store(drawing)
  if (outcome) pad.params.answer(outcome)
  await settled()
  return outcome
}
/** For a road: signs where a pad has opened, or still lies there after a lost answer; else waits for the save. */
export async function saveSigned(save: () => Promise<unknown>) {
  const saved = save()
  await settled()
  if (shownScreen()?.name.endsWith('Sign')) await signOnTop()
  else await saved
}
