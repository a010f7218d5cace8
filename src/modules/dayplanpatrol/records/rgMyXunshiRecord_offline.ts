import { alert, confirm, showToastTop } from '@/core/feedback'
import { backOrGoto } from '@/core/screens'
import { dangersWaiting } from '@/domain/local/dangers'
import { type LocalVisit, visits } from '@/domain/local/visits'
import { reopenVisit, waitingVisits } from '@/domain/local/visitUploads'
import { unsavedChanges } from '@/domain/offlineReport/storedReport'
import { spotVisitJobs } from '@/domain/offlineUpload/spotVisits'
import { spokenTime } from '@/kit/dates/format'
import { orNothing } from '@/kit/load'
import { withReasonOf } from '@/kit/upload/sending'
import { uploadList } from '@/kit/upload/uploadList'
import { type Job, uploadRun } from '@/kit/upload/uploadRun'
import { sendVisit } from './visitUpload'

const loadMyRecord = () => visits.all(waitingVisits(), { order: 'intime, rowid' })
const isSpot = ({ sspflag }: LocalVisit) => sspflag === '1'
function kindOf(visit: LocalVisit) {
  if (visit.sspflag === 'tdfile' || visit.daota === '2') return '通道巡视'
  return isSpot(visit) ? '随手拍' : '杆塔巡视'
}

/** The visits that the user has finished without signal, and their way to the server. */
export const rgMyXunshiRecordOfflineCtrl = () =>
  uploadList<LocalVisit>({
    title: '巡视记录',
    pages: loadMyRecord,
    key: visit => visit.opid,
    // an upload may find the visit on the server under another `opid`: if it is cut then, the row stays ticked
    ticks: { key: ({ opobjid, intime }) => `${opobjid}/${intime}` },
    empty: '暂无待上传的巡视记录',
    row: visit => ({
      title: visit.opobjname,
      right: kindOf(visit),
      lines: [`签到：${spokenTime(visit.intime)}`, visit.outtime && `签退：${spokenTime(visit.outtime)}`],
    }),
    actions: visit => [
      // of a visit that the server has, only photos are still here: they would be lost, and the visit would stay
      !visit.posted && {
        label: '删除',
        look: 'danger',
        confirm: ['记录删除', '确定要删除此记录重新巡视吗？'],
        run: () => deleteAction(visit),
        after: 'reload',
      },
    ],
    noneTicked: '请选择需要上传的巡视记录？',
    upload,
  })

/**
 * Deletes a visit. "删除成功!" promises that the tower can be patrolled anew, so it is only said while the tower's plan is
 * on the phone. Returns true, so that the list is loaded again.
 */
async function deleteAction(visit: LocalVisit) {
  if (await reopenVisit(visit)) showToastTop('删除成功!')
  return true
}

async function upload(chosen: LocalVisit[]) {
  const tellNotTaken = (failure: unknown) =>
    void alert('数据上传', withReasonOf('上传失败，请稍后尝试重新上传', failure))
  const others = chosen.filter(visit => !isSpot(visit))
  // a visit takes along the problems that were found at its tower
  const unsaved = await unsavedChanges(others.map(({ opobjid }) => opobjid))
  if (unsaved && !(await confirm('数据上传', unsaved, { ok: '仍要上传' }))) return false
  // only their own requests have the abnormal photos of spot photo visits reported as problems. Where the phone finds no
  // place, which these name, the user has been told, and the others go up
  const spotJobs = await orNothing(spotVisitJobs(chosen.filter(isSpot)))
  const areSent = await uploadRun({
    jobs: [
      ...others.map(({ opid }): Job => ({ id: opid, send: run => sendVisit(opid, run, tellNotTaken) })),
      ...(spotJobs ?? []),
    ],
    heading: (place, of) => `正在上传第${place}/${of}条巡视数据`,
    finishing: '上传处理中请稍后...',
  })
  const done = areSent && !!spotJobs
  if (done) void tellSuccess()
  return done
}
/** Problems that the user found on the way have an upload of their own: it is offered to him. */
async function tellSuccess() {
  const title = '巡视记录'
  const text = '巡视记录上传成功'
  const count = await dangersWaiting()
  if (!count) return alert(title, text)
  const emphasis = `还有${count}条风险记录待上传，请在“离线数据”中上传。`
  if (await confirm(title, text, { emphasis, ok: '去上传', cancel: '以后再说' })) backOrGoto('offLine')
}
