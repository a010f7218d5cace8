import { effectScope } from 'vue'
import { hasDraft, recordDraft } from '@/kit/draft/recordDraft'
import type { TaskRecord } from '../tasks/requests'
import { fileName, signPhoto, signVoice, uploadFiles } from './kpiFiles'

/** The draft of the inspection that a task asks for. */
export const missionDraft = ({ id }: TaskRecord) => `toFinishMission_${id}`

/**
 * Uploads the photo and the voice note of inspections whose save got no answer, though it has arrived. Their tasks are
 * finished by now, and no longer open the form in whose draft the files lie.
 */
export function handOverFiles(tasks: readonly TaskRecord[]) {
  for (const task of tasks) if (hasDraft(missionDraft(task))) void handOver(task)
}
async function handOver(task: TaskRecord) {
  const scope = effectScope(true)
  const draft = scope.run(() =>
    recordDraft({ name: missionDraft(task), fresh: () => ({}), photos: signPhoto, voices: signVoice }),
  )!
  await draft.ready()
  const isNamed = draft.photos.photos.some(photo => task.signPic?.endsWith(fileName(photo)))
  if (draft.isInDoubt() && isNamed) {
    draft.recordFiled()
    await uploadFiles(draft.id)
  }
  scope.stop()
}
