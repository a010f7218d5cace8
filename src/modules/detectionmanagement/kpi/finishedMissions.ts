import { effectScope } from 'vue'
import { draftsInDoubt } from '@/kit/draft/keptDraft'
import { hasDraft, recordDraft } from '@/kit/draft/recordDraft'
import { getDetectionList, type TaskRecord } from '../tasks/requests'
import { fileName, signPhoto, signVoice, uploadFiles } from './kpiFiles'

/** The draft of the inspection that a task asks for. */
export const missionDraft = ({ id }: Pick<TaskRecord, 'id'>) => `toFinishMission_${id}`

/**
 * Uploads the photo and the voice note of inspections whose save got no answer, though it has arrived. Their tasks are
 * finished by now, and no longer open the form in whose draft the files lie. `tasks` are those that the `tab` shows. If
 * it shows those in progress, the finished ones are asked for here.
 */
export async function settleMissions(tasks: readonly TaskRecord[], tab: string) {
  const finished = tab === '1' ? tasks : await askForFinished(tasks)
  for (const task of finished) {
    if (hasDraft(missionDraft(task))) void handOver(task)
  }
}
/** The finished tasks, asked for only where a draft in doubt belongs to none of the tasks in progress. */
async function askForFinished(inProgress: readonly TaskRecord[]) {
  const open = inProgress.map(missionDraft)
  if (draftsInDoubt(missionDraft({ id: '' })).every(name => open.includes(name))) return []
  const page = await getDetectionList('1')
  return 'rows' in page ? page.rows : []
}
async function handOver(task: TaskRecord) {
  const scope = effectScope(true)
  const draft = scope.run(() =>
    recordDraft({ name: missionDraft(task), fresh: () => ({}), ownNote: true, photos: signPhoto, voices: signVoice }),
  )!
  await draft.ready()
  const hasArrived = draft.photos.photos.some(photo => task.signPic?.endsWith(fileName(photo)))
  if (draft.isInDoubt() && hasArrived) {
    draft.saved()
    await uploadFiles(draft.id)
  }
  scope.stop()
}
