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

  const stored = () => [...photos.photos, ...voices.notes].filter(one => one.stored).map(one => one.file)
  /** The files as the phone has them; nothing while they are being shown. */
  let had: string | undefined
  async function showLeft() {
    had = undefined
    await showFiles(id, draft)
    const [all, { left }] = [stored(), draft.form]
    if (left) {
      const notes = voices.notes.filter(note => note.stored && left.includes(note.file))
      const pictures = left.filter(file => !notes.some(note => note.file === file))
      await voices.showStored(notes)
      await photos.showStored(pictures.map(file => ({ file })))
    }
    had = all.join()
  }
  const loading = loadOnce(showLeft)
  // who throws his changes away gets back the files that he had taken out
  watch(() => draft.resumed, showLeft)
  watch(
    () => stored().join(),
    now => {
      if (had !== undefined) draft.entered.left = now === had ? undefined : stored()
    },
  )

  async function addDanger() {
    const columns = columnsOf(draft.form)
    // a file that went up in a run that was cut lies on the server under the old tower and part: it goes again
    const refiled = columns.recordTower !== item.recordTower || columns.SBBJSTR !== item.SBBJSTR
    const had = (await dangerFiles.all({ record_id: id })).map(file => (refiled ? { ...file, sent: undefined } : file))
    if (await happened(id, 'unanswered')) await note([id], 'changedSince')
    await saveYsDefect({ ...item, ...columns, dangerRange: '2' }, fileRows(id, draft, had))
  }
  const next = once(async () => {
    // the save replaces all files, so it must have seen them
    if (!loading.ready || !(await editor.checked(true))) return
    await busy('缺陷提交中...', 60_000, addDanger)
    had = undefined
    draft.renew(draft.form)
    showToastTop('修改成功！')
    returnTo('myDangerRecord_offline')
  })
  return { editor, loading, next }
}
