import { watch } from 'vue'
import { busy, once, showToastTop } from '@/core/feedback'
import { returnTo } from '@/core/screens'
import { saveYsDefect } from '@/domain/local/acceptance'
import { dangerFiles, type LocalDanger } from '@/domain/local/dangers'
import { showFiles } from '@/domain/offlineReport/keptFiles'
import { loadOnce } from '@/kit/load/loadOnce'
import { happened, note } from '@/kit/upload/attempts'
import { offlineEditor } from './editor'
import { changeDraft, columnsOf, fileRows, formOf } from './keptDefect'

/** Changes a defect that is still on the phone, and so submits it. */
export function myDangerUpdate_offlineCtrl({ item }: { item: LocalDanger }) {
  const { id } = item
  const editor = offlineEditor(changeDraft(item), () => formOf(item))
  const { draft } = editor
  const { photos, voices } = draft

  const storedFiles = () => [...photos.photos, ...voices.notes].filter(({ stored }) => stored).map(({ file }) => file)
  /** All files that the defect has on the phone; nothing while they are being shown. */
  let allFiles: string | undefined
  /** Shows them, but for those that the draft has taken out. */
  async function showLeft() {
    allFiles = undefined
    await showFiles(id, draft)
    const all = storedFiles().join()
    const { left } = draft.form
    if (left) {
      const notes = voices.notes.filter(note => note.stored && left.includes(note.file))
      const pictures = left.filter(file => !notes.some(note => note.file === file))
      await voices.showStored(notes)
      await photos.showStored(pictures.map(file => ({ file })))
    }
    allFiles = all
  }
  const loading = loadOnce(showLeft)
  // when the user throws his changes away, the files that he had taken out come back
  watch(() => draft.resumed, showLeft)
  watch(
    () => storedFiles().join(),
    now => {
      if (allFiles !== undefined) draft.entered.left = now === allFiles ? undefined : storedFiles()
    },
  )

  async function addDanger() {
    const columns = columnsOf(draft.form)
    const files = await dangerFiles.all({ record_id: id })
    // what an earlier upload has sent is filed under the old tower and part: it goes again
    const isMoved = columns.recordTower !== item.recordTower || columns.SBBJSTR !== item.SBBJSTR
    const before = isMoved ? files.map(file => ({ ...file, sent: undefined })) : files
    if (await happened(id, 'unanswered')) await note([id], 'changedSince')
    await saveYsDefect({ ...item, ...columns, dangerRange: '2' }, fileRows(id, draft, before))
  }
  const next = once(async () => {
    // the save replaces all files of the defect: they must have been loaded
    if (!loading.ready || !(await editor.checked(true))) return
    await busy('缺陷提交中...', 60_000, addDanger)
    allFiles = undefined
    draft.beginNext(draft.form)
    showToastTop('修改成功！')
    returnTo('myDangerRecord_offline')
  })
  return { editor, loading, next }
}
