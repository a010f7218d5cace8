import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { shareFile } from '@/core/downloads'
import { pick, showToastTop } from '@/core/feedback'
import { gotoDetail } from '@/core/screens'
import { nameOfTower } from '@/domain/towers/records'
import { spokenTime } from '@/kit/dates/format'
import { pickDate } from '@/kit/dates/pickDate'
import { listFilter } from '@/kit/filter/listFilter'
import { listScreen, type ListScreen, type ListTable, serverPage, serverSized, whileFull } from '@/kit/list'
import { askedAhead } from '@/kit/load'
import { warningBatch } from '../warningBatch'
import { changeDianyadengji, type Warning, warningMenus } from './requests'

const warningRow: Pick<ListTable<Warning>, 'empty' | 'row' | 'open'> = {
  empty: '暂无告警',
  row: ({ equipName, warnTypeName, warnTimeStr, warnClflagName, ...at }) => ({
    title: nameOfTower(at) || equipName || '告警',
    right: warnClflagName,
    lines: [[warnTypeName, spokenTime(warnTimeStr)].filter(Boolean).join(' · ')],
  }),
  open: ({ id }) => gotoDetail('warnPictureDetail', id),
}

/** Lets the user choose the day of the warnings. If one is chosen already, he can also go back to all days. */
async function chooseDay({ warnTimeStrs: value }: Record<string, string>) {
  const allDays = '全部日期'
  const oneDay = '选择日期'
  const choice = value ? await pick('告警日期', [allDays, oneDay], text => text) : oneDay
  if (!choice) return undefined
  if (choice === allDays) return { warnTimeStrs: '' }
  const day = await pickDate({ title: '告警日期', value })
  return day === undefined ? undefined : { warnTimeStrs: day }
}

/** The warnings as they come in. The user confirms, ignores or shares several at a time. */
export function sfPictureInfoCtrl() {
  const menus = askedAhead(warningMenus)
  const filter = listFilter(
    [
      { key: 'inputSearch', label: '关键字', placeholder: '线路、杆塔或装置' },
      {
        key: 'warnClflag',
        labelKey: 'warnClflagName',
        label: '处理状态',
        offers: async () => (await menus()).warnClflagList,
        withoutAll: true,
        cleared: '0',
        clearedLabel: '未处理',
      },
      { key: 'warnQrzt', label: '确认状态', offers: async () => (await menus()).warnQrztList },
      { key: 'warnFkzt', label: '反馈状态', offers: async () => (await menus()).warnFkztList },
      { key: 'warnTimeStrs', label: '告警日期', date: {}, choose: chooseDay, cleared: getNowDate },
      {
        key: 'lineId',
        labelKey: 'lineName',
        label: '线路',
        placeholder: '点击选择',
        choose: ({ inputSearch }) => changeDianyadengji(inputSearch),
      },
    ],
    { start: { warnClflag: '0', warnClflagName: '未处理' } },
  )
  // the last of the server's choices is the one that the search form begins with
  void menus().then(({ warnClflagList }) => {
    const last = warnClflagList?.at(-1)
    if (last) Object.assign(filter.form, { warnClflag: last.value, warnClflagName: last.label })
  })
  const warningsPage = serverSized<Warning>(10)
  const screen: ListScreen<Warning> = listScreen<Warning>({
    ...warningRow,
    title: '实时告警',
    filter,
    pages: ({ pageNo, conditions }) =>
      warningsPage(pageNo, {
        method: 'get',
        url: '/trans/shiShiYuJing',
        params: { userId: context.user.id, ...conditions },
        timeout: 15_000,
        success: '0',
      }),
    ticks: warningBatch({
      word: '告警',
      say: showToastTop,
      // 2: files, not a text
      share: pictures => shareFile(pictures.join(','), 2),
      screen: () => screen,
    }),
  })
  return screen
}

/** The first edition of the list, which only shows the warnings. */
export const sfPictureInfo1Ctrl = () =>
  listScreen<Warning>({
    ...warningRow,
    title: '图片告警监测',
    pages: ({ pageNo }) =>
      serverPage(pageNo, {
        method: 'get',
        url: '/trans/findWarnRecordsRtList',
        params: { current: context.user.id },
        success: '1',
        paging: whileFull(10, { names: ['currentPage'] }),
      }),
  })
