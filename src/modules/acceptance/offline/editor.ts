import { ref } from 'vue'
import { onShown } from '@/core/screens'
import { defectFields, defectGaps, noTower, ofTower, setRecordFinishRemarks } from '@/domain/acceptance/defectForm'
import { havePartLibrary, localLibrary } from '@/domain/acceptance/localLibrary'
import { newTowers } from '@/domain/local/towers'
import { towerText } from '@/domain/towers/records'
import { recordDraft } from '@/kit/saving'
import { type Check, type Field, passes } from '@/kit/form'
import { onPhone, photoList, type PhotoListOf } from '@/kit/photos'
import { pickOne } from '@/kit/pick/pickRows'
import { deletedBySheet, voiceNotes } from '@/kit/voice/voiceNotes'
import { type KeptForm, keptTower } from './keptDefect'

const pageSize = 50
async function loadTower(pageNo: number, inputTowerNo: string) {
  const rows = await newTowers(inputTowerNo, pageSize, (pageNo - 1) * pageSize)
  return { rows: rows.map(keptTower), more: rows.length === pageSize }
}

/** The form of a new defect without signal, or of one that is on the phone. `name` is that of its draft. */
export function offlineEditor(name: string, fresh: () => KeptForm, { towerIsGiven = false } = {}) {
  const photos: PhotoListOf = photoList({
    to: onPhone(),
    keep: true,
    mayAdd: () => passes([noTower(draft.form)], 'notice'),
  })
  const voices = deletedBySheet(voiceNotes({ to: onPhone() }))
  const draft = recordDraft({ name, fresh, fields: () => fields, photos: () => photos, voices: () => voices })

  const towerField: Field<KeptForm> = {
    key: 'towerText',
    label: '杆塔',
    required: true,
    readonly: towerIsGiven,
    async choose() {
      const words = { placeholder: '请输入杆塔号', empty: '手机上没有这样的新线路杆塔，请联网后下载杆塔' }
      const tower = await pickOne({ title: '杆塔', pages: loadTower, label: towerText, ...words })
      return tower && ofTower(tower)
    },
    changed: setRecordFinishRemarks,
  }
  const fields: Field<KeptForm>[] = [towerField, ...(defectFields(localLibrary, () => draft.form) as Field<KeptForm>[])]
  /** Undefined until the phone has been looked at: the form waits, or the hint would push it down under the finger. */
  const lacksLibrary = ref<boolean>()
  async function lookForLibrary() {
    try {
      lacksLibrary.value = !(await havePartLibrary())
    } catch (failure) {
      // the form can be saved without the library; the application tells the failure
      lacksLibrary.value ??= false
      throw failure
    }
  }
  void lookForLibrary()
  // the hint leads to the download of the library, from which the user comes back to the form
  onShown(lookForLibrary)

  /** Whether the form is complete; if not, the user is told. A defect that is only saved needs just its tower. */
  async function isComplete({ submits }: { submits: boolean }) {
    await draft.ready()
    const photo: Check = [!photos.photos.length, '请拍摄照片！']
    return passes(submits ? [...defectGaps(draft.form), photo] : [noTower(draft.form)], 'notice')
  }
  return { draft, fields, lacksLibrary, isComplete }
}
export type OfflineEditor = ReturnType<typeof offlineEditor>
