import { watch } from 'vue'
import { busy, once, showToastTop } from '@/core/feedback'
import { returnTo } from '@/core/screens'
import { removeIfSent } from '@/domain/danger/attachments'
import { saveYsDefect } from '@/domain/local/acceptance'
import { dangerFiles, type LocalDanger } from '@/domain/local/dangers'
import { showFiles } from '@/domain/offlineReport/keptFiles'
import { loadOnce } from '@/kit/load'
import { forget } from '@/kit/upload/outcomes'
import { filesOf } from '../defects/requests'
import { offlineEditor } from './editor'
import { changeDraft, columnsOf, fileRows, formOf, mayChange } from './keptDefect'

/** Changes a defect that is still on the phone, and so submits it. */
export function myDangerUpdate_offlineCtrl({ item }: { item: LocalDanger }) {
  const { id } = item
  const editor = offlineEditor(changeDraft(item), () => formOf(item))
  const { draft } = editor
  const { photos, voices } = draft

  // ---- the files that the defect has on the phone: the draft keeps which of them the user has left in it

  const shownFiles = () => [...photos.photos, ...voices.notes].filter(({ stored }) => stored).map(({ file }) => file)
  /** All of them, as one text. Not known while they are being loaded. */
  let allFiles: string | undefined
  async function showRemaining() {
    allFiles = undefined
    await showFiles(id, draft)
    const all = shownFiles().join()
    const { left } = draft.form
    if (left) {
      const notes = voices.notes.filter(note => note.stored && left.includes(note.file))
      const pictures = left.filter(file => !notes.some(note => note.file === file))
      await voices.showStored(notes)
      await photos.showStored(pictures.map(file => ({ file })))
    }
    allFiles = all
  }
  const loading = loadOnce(showRemaining)
  // when the user throws his changes away, the files that he had taken out come back
  watch(() => draft.resumed, showRemaining)
  watch(
    () => shownFiles().join(),
    shown => {
      if (allFiles === undefined) return
      draft.entered.left = shown === allFiles ? undefined : shownFiles()
    },
  )

  // ---- its save

  async function addDanger() {
    const columns = columnsOf(draft.form)
    const files = await dangerFiles.all({ record_id: id })
    const isMoved = columns.recordTower !== item.recordTower || columns.SBBJSTR !== item.SBBJSTR
    // the server keeps photos by tower and part: if either has changed, photos that it has already are sent again
    const earlierFiles = isMoved ? files.map(file => ({ ...file, sent: undefined })) : files
    const rows = fileRows(id, draft, earlierFiles)
    for (const file of files.filter(({ id }) => !rows.some(row => row.id === id))) {
      const url = file.type === '2' ? '/danger/deleteVideo' : '/danger/deletePicNew'
      if (!(await removeIfSent({ ...file, file: file.filepath }, filesOf(id), url))) rows.push(file)
    }
    // one that was refused is sent anew, as it is now
    await forget([id, ...(isMoved ? files.map(file => file.id) : [])], ['unanswered', 'notTaken'])
    const submitted = { ...item, ...columns, dangerRange: '2' }
    await saveYsDefect(submitted, rows)
  }
  const next = once(async () => {
    // the save replaces all files of the defect: they must have been loaded
    if (!loading.ready || !(await mayChange(id)) || !(await editor.isComplete({ submits: true }))) return
    await busy('缺陷提交中...', addDanger)
    // `beginNext` empties the lists: the watcher above must not take that for files that the user has taken out
    allFiles = undefined
    // the draft ends, while the page shows the changed defect until it closes
    draft.beginNext(draft.form)
    showToastTop('修改成功！')
    returnTo('myDangerRecord_offline')
  })
  void mayChange(id)
  return { editor, loading, next }
}
