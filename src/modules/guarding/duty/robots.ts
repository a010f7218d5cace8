import { gotoDetail } from '@/core/screens'
import { weekStrip } from '@/kit/dates/weekStrip'
import { listScreen, serverPage } from '@/kit/list'
import { factsRow } from '../shownFacts'
import { me } from './requests'

/** What a guarding robot has recorded, as the server tells it. */
export type RobotRecord = Record<string, unknown>
export const robotLabels = {
  robotName: '机器人',
  locationName: '蹲守点',
  warnDate: '时间',
  warnTypeStr: '类型',
  remarks: '说明',
}

export function dunShouFormCtrl() {
  const period = weekStrip({ past: true })
  return listScreen<RobotRecord>({
    title: '机器人蹲守记录',
    period,
    pages: () =>
      serverPage(1, {
        method: 'post',
        url: '/dunshou/OlvuDunshouRobotRecordList',
        // "2026-01-5": the server wants the day without its zero
        params: { ...me(), warnDateStr: period.day.replace(/-0(\d)$/, '-$1') },
        success: null,
      }),
    empty: '当天没有机器人记录，向右滑动可看前一周',
    row: record => factsRow(record, robotLabels),
    open: record => gotoDetail('dunShouFormDetail', record),
  })
}
