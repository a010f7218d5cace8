import { goto, gotoDetail } from '@/core/screens'
import { gradeNamed } from '@/domain/danger/grades'
import { keptYsDefects, removeYsDefects } from '@/domain/local/acceptance'
import type { LocalDanger } from '@/domain/local/dangers'
import { withoutPlace } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { dropDraft, hasDraft } from '@/kit/saving'
import { uploadList } from '@/kit/upload/uploadList'
import { changeDraft, isSubmitted, mayChange, placeOf, stateOf, toneOf } from './keptDefect'
import { uploadDefects } from './upload'

const unsubmitted = '所选缺陷中有尚未提交的修改，上传的将是修改前的内容，确定进行上传吗？'
const showRemarks = (row: LocalDanger) => withoutPlace(row.recordFinishRemarks, placeOf(row))
const updateAction = async (row: LocalDanger) => (await mayChange(row.id)) && gotoDetail('myDangerUpdate_offline', row)
const deleteAction = ({ id }: LocalDanger) =>
  removeYsDefects([id])
    .then(() => dropDraft(changeDraft({ id })))
    .then(() => true)
const backNext = () => goto('ysdangerReport_offline')

/** The acceptance defects that wait on the phone; those that were submitted can go up. */
export const myDangerRecord_offlineCtrl = () =>
  uploadList<LocalDanger>({
    title: '离线验收缺陷',
    pages: () => keptYsDefects(),
    key: row => row.id,
    empty: '手机上没有待上传的验收缺陷',
    row(row) {
      const isUnfinished = !row.posted && !isSubmitted(row)
      return {
        title: placeOf(row),
        grade: gradeNamed(row.defectTypeStr),
        right: stateOf(row),
        tone: toneOf(row),
        lines: [showRemarks(row), spokenTime(row.startTimeStr), isUnfinished && '补全并提交后才能上传'],
      }
    },
    open: row => gotoDetail('myDangerDetail_offline', row),
    actions: row => [
      // a defect that the server has taken is not posted again: a change would be lost
      !row.posted && { label: '修改', look: 'minor', run: () => updateAction(row) },
      {
        label: '删除',
        look: 'danger',
        confirm: ['数据删除', '确定删除数据吗？'],
        run: () => deleteAction(row),
        after: 'reload',
      },
    ],
    corner: () => ({ label: '新增', run: backNext }),
    ticks: { offered: isSubmitted },
    noneTicked: '请选择需要上传的缺陷记录？',
    question: chosen => chosen.some(row => hasDraft(changeDraft(row))) && unsubmitted,
    upload: uploadDefects,
  })
