import { ref, watch } from 'vue'
import { loading, toast } from '@/core/feedback'
import { store } from '@/core/refusals'
import { returnTo } from '@/core/screens'
import { byId, recordDraft, repeatable } from '@/kit/saving'
import { type Field, keepsFirst, noteOf, renew, renewsFormAsShown, timesGoOn } from '@/kit/form'
import { photoList, toMember } from '@/kit/photos'
import { onServer } from '@/kit/record/storedFiles'
import { signOwn } from '../tickets/ticketSign'
import { getRecordCode, sentTexts, type Sheet, type SheetRow } from './requests'
import { jobOfSheet, sheetSections, towersNamed } from './sheetFields'
import { listOf, sheetOf, sheetsOf, storedSheet } from './storedSheets'

/** The record of a flight job: a new one, or one of the list. No field is required. */
export function recordSheetFormCtrl({ item }: { item?: SheetRow }) {
  /** A new sheet asks for a number at each opening: a draft keeps none. */
  const recordCode = ref(item?.recordCode ?? '')
  const sections = sheetSections(() => recordCode.value)
  const fields = (): Field<Sheet>[] => [jobOfSheet, ...sections.flatMap(section => section.fields)]

  const photos = photoList({
    to: toMember({
      url: '/uav/image/upload',
      fields: () => ({ type: 'common', fileType: '1', dirFile: 'recordsheet' }),
    }),
    notSent: '上传图片',
  })
  const draft = recordDraft({
    name: `recordSheet_${item?.id ?? ''}`,
    fresh: () => sheetOf(item),
    fields,
    photos: () => photos,
  })
  if (!item) {
    // a sheet that is sent days later keeps the day on which it was begun
    keepsFirst(draft, 'inspectDateStr')
    timesGoOn(() => draft.form, ['inspectDateStr'])
  }
  const drawCode = async () => void (recordCode.value = await getRecordCode())
  if (!item) void drawCode()

  /** The pictures that the sheet had when it was opened. */
  const pictures = listOf(item?.arrRecordPics)
  watch(
    () => draft.id,
    () => photos.showStored(pictures.map(path => ({ path, preview: onServer(path) }))),
    { immediate: true },
  )
  /** The sheet's pictures without those that the user has deleted, and with those that he has added. */
  function picturePaths() {
    const shown = photos.photos.flatMap(({ path }) => path ?? [])
    const isDeleted = (path: string) => pictures.includes(path) && !shown.includes(path)
    return [...new Set([...draft.form.arrRecordPics.filter(path => !isDeleted(path)), ...shown])]
  }

  function sendSheet() {
    const sheet = draft.form
    const params = {
      ...Object.fromEntries(sentTexts.map(key => [key, sheet[key]])),
      lineName: towersNamed(sheet),
      recordCode: recordCode.value,
      arrRecordPics: picturePaths(),
      checkLineTowers: sheet.checkLineIds,
      checkTowers: sheet.checkTowerIds,
      'uavRecordIssue.issueType': '01',
      // an empty path would take the stored signature away
      ...(sheet.signPath && {
        'uavRecordIssue.picPath': sheet.signPath,
        'uavRecordIssue.picName': sheet.signName,
      }),
    }
    const request = {
      method: 'post',
      url: '/uav/saveRecordSheet',
      params,
      success: '0',
      refused: '保存失败！',
    } as const
    return store(request, text => toast(text, 'middle'))
  }
  /** The stored sheet as colleagues have left it. Who signs it has read what they have changed. */
  function renewed(id: string) {
    const renewal = () => renew(draft.form, { load: () => storedSheet(id), fields })
    const isSigned = !!draft.form.signPath && !!noteOf(draft.form, 'signPath')
    return isSigned ? renewsFormAsShown(draft.form, fields(), renewal) : renewal()
  }
  const save = draft.saving({
    send: async () => (!item || (await renewed(item.id))) && sendSheet(),
    lookUp: item ? repeatable : byId(sheetsOf, () => recordCode.value),
    settled: () => toast('保存成功！', 'middle'),
    leave: () => returnTo('recordSheetList'),
  })
  const sumbit = save.by(async () => {
    // a form that was opened without signal has no number yet: without it a sheet whose answer gets lost is not found
    if (!recordCode.value) await loading(drawCode).catch(() => {})
    await save()
  })

  return { draft, sections, qianming: () => signOwn(draft.entered, '记录单'), sumbit }
}
