import { effectScope } from 'vue'
import { hasDraft, recordDraft } from '@/kit/draft/recordDraft'
import type { TaskRecord } from '../tasks/requests'
import { fileName, signPhoto, signVoice, uploadFiles } from './kpiFiles'

/** The draft of the inspection that a task asks for. */
export const missionDraft = ({ id }: TaskRecord) => `toFinishMission_${id}`

/**
 * An inspection has arrived without its answer, and the user has left its form: the task is finished, and opens that
 * form no more. The photo and the voice note that the record names are still in the draft, and go up from here.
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
