import { toast } from '@/core/feedback'
import { goto, gotoDetail } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen, sendAndTell } from '@/kit/list'
import type { AssumedDailyPlan } from './assumed'
import { ownPage, type SheetRow, sheetsPage } from './requests'

const edit = (sheet: SheetRow) => gotoDetail('recordSheetForm', sheet)
/** True also after a refusal: an earlier try may have arrived, and the list is loaded again. */
const remove = ({ id }: SheetRow) =>
  sendAndTell({
    method: 'post',
    url: '/uav/deleteRecordSheet',
    params: { id },
    wait: '删除中...',
    success: '0',
    done: '删除成功！',
    refused: '删除失败！',
    tellBy: text => toast(text, 'middle'),
  }).then(() => true)

export const recordSheetListCtrl = () =>
  listScreen<SheetRow>({
    title: '记录单列表',
    pages: ({ pageNo }) => sheetsPage(pageNo),
    row: sheet => ({
      // the form saves "已选择2个杆塔" as the name of the line
      title: sheet.lineName?.replace(/^已选择/, '巡检') || sheet.recordCode || '记录单',
      right: spokenTime(sheet.inspectDateStr ?? sheet.inspectDate),
      lines: [
        sheet.flights && `架次：${sheet.flights}`,
        sheet.jobCode && `任务单：${sheet.jobCode}`,
        sheet.lineName && sheet.recordCode,
      ],
    }),
    open: edit,
    actions: sheet => [
      { label: '编辑', run: () => edit(sheet) },
      {
        label: '删除',
        look: 'danger',
        confirm: ['系统提示', '确定要删除该记录单吗?'],
        run: () => remove(sheet),
        after: 'reload',
      },
    ],
    buttons: () => [{ label: '新增记录单', look: 'main', run: () => goto('recordSheetForm') }],
  })

/** Daily plans are only read on the phone. */
export const dailyPlanCtrl = () =>
  listScreen<AssumedDailyPlan>({
    title: '日计划列表',
    pages: ({ pageNo }) => ownPage('/uav/uavDailyList', pageNo),
    row: plan => ({
      title: plan.planName ?? plan.lineName ?? '日计划',
      right: spokenTime(plan.planDate),
      lines: [plan.workContent, plan.workLeaderName && `负责人：${plan.workLeaderName}`],
    }),
  })
