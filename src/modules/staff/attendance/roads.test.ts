import { road } from '../../../../test/roads'
import { attendanceCtrl } from './attendance'

road('the user clocks in', {
  open: attendanceCtrl,
  fill: ({ allContent, attendance_refresh }) => allContent.showShanbanFlag || attendance_refresh({ forced: true }),
  save: async ({ allContent, dakaAction }) => allContent.showShanbanFlag && dakaAction(1),
  isDone: ({ allContent }) => !!allContent.dakaRecord.upTime,
  record: 'POST /kaoqin/dakaSubmit',
  onSite: true,
  single: true,
})
