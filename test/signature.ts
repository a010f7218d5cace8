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
