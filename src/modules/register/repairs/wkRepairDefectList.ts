import { notice } from '@/core/feedback'
import { ask, back } from '@/core/screens'
import { listScreen } from '@/kit/list/listScreen'
import type { RegisterRow } from '../requests'
import { rowLook } from '../rows'
import { defectsOfTask, type WorkTask } from './requests'

/** The defects of a task: the crew ticks those that it has repaired. A saved record leads back to the to-dos. */
export function wkRepairDefectListCtrl({ item }: { item: WorkTask }) {
  async function goWkRepair(defects: RegisterRow[]) {
    if (await ask('wkRepair', { item: { ...item, defects } })) back()
  }
  return listScreen<RegisterRow>({
    title: '选择已消除的缺陷',
    search: { placeholder: '搜索线路、杆塔或缺陷内容' },
    pages: ({ text }) => defectsOfTask(item.id, text),
    row: row => rowLook('defect', row),
    ticks: {
      key: row => row.id,
      order: 'tap',
      lasting: true,
      withoutAll: true,
      actions: chosen => [{ label: '下一步', look: 'main', run: () => goWkRepair(chosen) }],
      none: () => notice('请先选择缺陷！', 1100),
    },
  })
}
