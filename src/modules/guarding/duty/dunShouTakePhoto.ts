import { ref } from 'vue'
import { context } from '@/core/context'
import { back, goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen, serverPage } from '@/kit/list'
import { type Duty, type GuardingRecord, inWindow, isItsDayOnServer, photosDue, recordsOf, sayClosed } from './requests'

/** The sign-ins of one window on one day, with their photos. */
export function dunShouTakePhotoCtrl(duty: Duty) {
  const { dayTaskItem, guiZeItem } = duty
  const isDutyDay = ref(false)
  // the records wait for the date: if the button came after them, it could catch a tap that was meant for a photo
  async function pages() {
    const whetherToday = isItsDayOnServer(dayTaskItem).catch(() => isDutyDay.value)
    const records = await serverPage<GuardingRecord>(1, { ...recordsOf(duty), success: null })
    isDutyDay.value = await whetherToday
    return records
  }
  return listScreen<GuardingRecord>({
    title: '拍照记录',
    pages,
    row: ({ userId, createDate, position, weather, remarks, picList }) => ({
      // two guards may share a point
      title: `${spokenTime(createDate) || '蹲守记录'}${userId === context.user.id ? ' 本人' : ''}`,
      right: `已拍${picList?.length ?? 0}/应拍${photosDue(guiZeItem)}`,
      tone: (picList?.length ?? 0) < photosDue(guiZeItem) ? 'warn' : 'good',
      lines: [position, weather, remarks && `备注：${remarks}`],
    }),
    buttons: () => [
      isDutyDay.value && {
        label: '签到拍照',
        look: 'main',
        async run() {
          if (await inWindow(duty, () => sayClosed().then(back))) goto('dunShouQianDao', duty)
        },
      },
    ],
  })
}
