import { locals } from '@/core/locals'
import { onSession } from '@/core/start'

/** An exam goes on when its paper is left: its answers go up, and it is handed in when its time ends. */
async function lookAfterExams() {
  if (!locals.keys().some(key => key.startsWith('exam_'))) return
  await (await import('./exam/leftPapers')).sendLeftPapers()
}
onSession(lookAfterExams)
setInterval(() => void lookAfterExams().catch(() => {}), 60_000)
