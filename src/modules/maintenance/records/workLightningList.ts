import { ref } from 'vue'
import { context } from '@/core/context'
import { gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen, serverPage } from '@/kit/list'
import { deleteRecord } from '../deleteRecord'
import { timeText } from '../sheet'
import type { ControlRecord } from './requests'

export function workLightningListCtrl({ item }: { item: { rwdId: string } }) {
  /**
   * Whether the user leads the sheet's group. Unknown while there is no row: "新增" then leads to a form that tells him.
   */
  const editFlag = ref<boolean>()
  return listScreen<ControlRecord>({
    title: '防雷设施安装管控记录列表',
    pages: ({ pageNo }) =>
      serverPage<ControlRecord>(pageNo, {
        method: 'post',
        url: '/jxWorkTask/getLightningList',
        params: { rwdId: item.rwdId },
        timeout: 5000,
        success: '0',
        took(_, [first]) {
          if (first) editFlag.value ||= first.rwd?.groupLeder === context.user.id
        },
      }),
    row: record => ({
      title: record.deviceName || '防雷设施安装',
      lines: [
        record.runRodNum && `运行杆塔：${record.runRodNum}`,
        `工作日期：${spokenTime(timeText(record.workDate))}`,
      ],
    }),
    open: ({ id, rwdId }) => gotoDetail('workLightningDetail', { id, rwdId }),
    actions: ({ id, rwdId }) => [
      { label: '查看', run: () => gotoDetail('selectworkLightningDetail', { id, rwdId }) },
      editFlag.value && deleteRecord('/jxWorkTask/deleteLightning', id),
    ],
    buttons: () => [
      editFlag.value !== false && { label: '新增', look: 'main', run: () => gotoDetail('workLightningDetail', item) },
    ],
  })
}
