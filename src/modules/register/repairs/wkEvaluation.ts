import { computed, shallowRef } from 'vue'
import { gotoDetail } from '@/core/screens'
import { loadOnce } from '@/kit/load'
import type { RegisterRow } from '../requests'
import { defectsOfTask, getWorkTask, repairLook, type WorkTask } from './requests'

/** A task that awaits the evaluation of its state: how it was repaired, and the defects that it was about. */
export function wkEvaluationCtrl({ item }: { item: WorkTask }) {
  const task = shallowRef(item)
  const defects = shallowRef<RegisterRow[]>([])
  const loading = loadOnce(async () => {
    const [details, page] = await Promise.all([getWorkTask(item.id), defectsOfTask(item.id)])
    if (!details || 'refused' in page) return false
    task.value = details
    defects.value = page.rows
  })
  const facts = computed(() => {
    const { taskName, workContent, repairingRecord: record = {} } = task.value
    return [
      ['工作任务', taskName],
      ['任务内容', workContent],
      ['所属公司', record.companyName],
      ['工作班组', record.workTeamNames],
      ['工作负责人', record.workUserName],
      ['验收人', record.acceptUserName],
      ['开始时间', record.workStartTimeStr],
      ['结束时间', record.workEndTimeStr],
      ['作业方式', record.accessType],
      ['工作内容', record.workContent],
      ['备注', record.remarks],
    ] as const
  })
  return {
    loading,
    facts,
    defects,
    lookOf: repairLook,
    open: (defect: RegisterRow) => gotoDetail('defectMyDetail', defect),
  }
}
