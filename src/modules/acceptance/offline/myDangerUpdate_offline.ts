import { watch } from 'vue'
import { busy, once, showToastTop } from '@/core/feedback'
import { returnTo } from '@/core/screens'
import { saveYsDefect } from '@/domain/local/acceptance'
import { dangerFiles, type LocalDanger } from '@/domain/local/dangers'
import { showFiles } from '@/domain/offlineReport/keptFiles'
import { loadOnce } from '@/kit/load/loadOnce'
import { happened, note } from '@/kit/upload/attempts'
import { offlineEditor } from './editor'
import { columnsOf, fileRows, formOf } from './keptDefect'

/** Changes a defect that is still on the phone, and so submits it. */
export function myDangerUpdate_offlineCtrl({ item }: { item: LocalDanger }) {
  const { id } = item
  const editor = offlineEditor(`myDangerUpdate_offline_${id}`, () => formOf(item))
  const { draft } = editor
  const loading = loadOnce(() => showFiles(id, draft))
  // who throws his changes away gets back the files that he had taken out
  watch(
    () => draft.resumed,
    () => showFiles(id, draft),
  )

  async function addDanger() {
    const files = fileRows(id, draft, await dangerFiles.all({ record_id: id }))
    if (await happened(id, 'unanswered')) await note([id], 'changedSince')
    await saveYsDefect({ ...item, ...columnsOf(draft.form), dangerRange: '2' }, files)
  }
  const next = once(async () => {
    // the save replaces all files, so it must have seen them
    if (!loading.ready || !(await editor.checked(true))) return
    await busy('缺陷提交中...', 60_000, addDanger)
    draft.renew(draft.form)
    showToastTop('修改成功！')
    returnTo('myDangerRecord_offline')
  })
  return { editor, loading, next }
}
