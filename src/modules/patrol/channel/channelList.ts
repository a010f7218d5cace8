import { onScopeDispose, reactive } from 'vue'
import { context } from '@/core/context'
import { loading } from '@/core/feedback'
import { spokenDistance } from '@/domain/towers/distance'
import { gotoTdkh, travelSheet } from '@/domain/towers/navigation'
import { onAccepted } from '@/core/outbox'
import { getPosition, type Position } from '@/core/position'
import { afterPause } from '@/core/renewal'
import { goto } from '@/core/screens'
import { getAppSetting } from '@/core/settings'
import { changeRows, listScreen, serverPage, whileFull } from '@/kit/list'
import { fillStored } from '@/kit/form'
import { type ChannelItem, checkInsEndWithDay, reportChannel } from './channel'
import { menuOfBottom_tdxsCtrl } from './menuOfBottom_tdxs'
import { isSignPoint, signPointSheet } from './signPoint'

declare module '@/core/context' {
  interface Context {
    /** Whether the towers of a channel are photographed too. Loaded once while the client runs. */
    tongdao_dianwei_flag?: boolean
  }
}

/** The channels of the user's tasks, and those of his periodic patrol. */
const kinds = {
  task: { title: '任务通道', url: '/xunshi/getTongdaoXunShiListForRenwu', empty: '没有需要巡视的任务通道' },
  periodic: { title: '周期通道', url: '/xunshi/getTongdaoXunShiList', empty: '附近没有需要巡视的通道' },
}
export type ChannelKind = keyof typeof kinds

const sectionText = ({ startNo, endNo, channelTypeStr }: ChannelItem) =>
  [startNo && endNo && `#${startNo}至#${endNo}`, channelTypeStr].filter(Boolean).join(' · ')
async function includesTowers() {
  context.tongdao_dianwei_flag ??= (await getAppSetting('tongdao_dianwei_flag'))?.value === '1'
  return context.tongdao_dianwei_flag
}

/** The channels around the user, with what can be done at each. */
export function channelListCtrl(kind: ChannelKind) {
  const { title, url, empty } = kinds[kind]
  const isTask = kind === 'task'
  let near: Position | undefined
  const channels = new Map<string, ChannelItem>()
  const openSignPoint = signPointSheet()
  /**
   * A channel that is loaded again stays the same row: its check-in may be open above this list, and notes in the row
   * what the server does not list.
   */
  function sameRow(loaded: ChannelItem) {
    const key = [loaded.id, loaded.dayTaskId, loaded.weekTaskId].join()
    const channel = channels.get(key) ?? reactive({} as ChannelItem)
    channels.set(key, channel)
    return fillStored(channel, loaded)
  }
  /** Opens the check-in of a channel. For a task it has the towers too, where the server's setting says so. */
  async function gotoTdQiandao(channel: ChannelItem) {
    if (!isTask) return goto('qianDao_tdkh', { tongdaoItem: channel })
    const withTowers = await loading(includesTowers)
    channel.taskFlag = 1
    goto(withTowers ? 'qianDao_tdkh_dwh' : 'qianDao_tdkh', { tongdaoItem: channel })
  }

  const screen = listScreen<ChannelItem>({
    title,
    corner: () => (isTask ? undefined : { label: '记录', run: () => goto('tongdaoXunshiJiluList') }),
    search: { placeholder: '通道名称', onEnter: true },
    renewsOnReturn: false,
    async pages({ pageNo, text }) {
      // all pages are asked for from one position, or rows would change places between them
      if (pageNo === 1 || !near) near = await getPosition({ approximate: true })
      const name = text.trim() ? text : ''
      const params = { signLng: near.lontitude, signLat: near.latitude, name, opuserid: context.user.id }
      const request = { method: 'get', url, params, success: null, paging: whileFull(7) } as const
      return changeRows(await serverPage<ChannelItem>(pageNo, request), rows => rows.map(sameRow))
    },
    empty,
    row: row => ({
      title: row.name,
      right: row.opid ? '已签到' : spokenDistance(row.distance),
      tone: row.opid ? 'good' : 'main',
      lines: [
        sectionText(row),
        row.siginTowerNo && `签到杆塔：#${row.siginTowerNo}`,
        row.twomasterName && `二级负责人：${row.twomasterName}`,
      ],
    }),
    open: gotoTdQiandao,
    actions: channel => [
      { label: '地图', run: () => gotoTdkh(channel, [channel]) },
      { label: '导航', run: () => travelSheet({ wdgps: channel.signLat, jdgps: channel.signLng }, channel.name ?? '') },
      isTask && { label: '校验', run: () => openSignPoint(channel) },
      isTask && { label: '上报', run: () => reportChannel(channel) },
      { label: '巡视', look: 'main', run: () => gotoTdQiandao(channel) },
    ],
    strip: menuOfBottom_tdxsCtrl(),
  })
  // when the place of a check-in has been corrected, distances and order change
  onScopeDispose(
    onAccepted(entry => {
      if (isSignPoint(entry)) void screen.list.renew()
    }),
  )
  checkInsEndWithDay(() => [...channels.values()])
  afterPause(() => screen.list.renew())
  return screen
}
