/*
 * Shows one stored problem report and lets the user correct or delete it while that is still
 * allowed. `look` works out what is allowed, on opening and again each time the page is shown,
 * since an upload or a correction may have changed it; the state line and `canChange` follow from
 * that.
 */
import { computed, ref, shallowRef } from 'vue'
import { alert, confirm, once } from '@/core/feedback'
import { back, goto, onShown } from '@/core/screens'
import { kindName } from '@/domain/danger/dangerRecord'
import { gradeNamed } from '@/domain/danger/grades'
import { removeDanger } from '@/domain/local/dangers'
import { type KeptDanger, keptDangers } from '@/domain/offlineReport/keptDangers'
import { keptFiles } from '@/domain/offlineReport/keptFiles'
import { dropChanges, mayChange, storedReport } from '@/domain/offlineReport/storedReport'
import { isInDoubt } from '@/kit/upload/outcomes'

/** A problem as it lies on the phone, until the server has all of it. Until it sets out, the user can correct it. */
export function defectsDetail_offlineCtrl(opened: KeptDanger) {
  const { id } = opened
  const shown = shallowRef(opened)
  const canChange = ref(false)
  const mayBeStored = ref(false)
  const files = keptFiles(id)
  async function look() {
    canChange.value = await mayChange(id)
    // An upload with an unknown outcome counts as possibly stored, so the user is told to send it
    // again rather than edit it.
    mayBeStored.value = !!shown.value.carried || (await isInDoubt(id))
  }
  void look()
  // it may have been corrected
  onShown(async () => {
    // Falls back to the last known record when the report is no longer among the kept ones.
    shown.value = (await keptDangers()).find(row => row.id === id) ?? shown.value
    await look()
    await files.loading.again()
  })
  function state() {
    // Checked first: once the record is posted, only its files are outstanding.
    if (shown.value.posted) return '记录已上传，照片或语音尚未传完'
    return mayBeStored.value ? '服务器可能已有这条记录，不能再修改，请再次上传' : '保存在手机上，尚未上传'
  }
  const facts = computed(() => {
    const item = shown.value
    return [
      ['杆塔', item.towerName],
      ['发现时间', item.startTimeStr],
      ['上报等级', gradeNamed(item.gradeStr)],
      ['详细分类', item.defectTypeStr],
      ['输电设施', item.sdssStr],
      ['设备类型', item.SBLXSTR],
      ['设备', item.SDSBSTR],
      ['设备部件', item.sbbjStr],
      ['风险类型', item.fxlxStr],
      ['风险表象', item.fxbxStr],
      ['描述', item.recordRemarks],
      ['状态', state(), 'warn'],
    ] as const
  })
  return {
    title: computed(() => `${kindName(shown.value.dangerRecordType)}详情`),
    facts,
    ...files,
    canChange,
    change: once(async () => goto('defectsChange_offline', await storedReport(shown.value))),
    remove: once(async () => {
      const text = '确定删除该记录吗？照片和语音也会删除。'
      if (!(await confirm('删除记录', text, { ok: '删除', grave: true }))) return
      // Asked again after the confirmation, because an upload may have begun while the question
      // was open.
      if (!(await mayChange(id))) return alert('删除记录', '该记录已开始上传，不能删除。')
      await removeDanger(id)
      await dropChanges(id)
      back()
    }),
  }
}
