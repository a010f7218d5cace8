import { context } from '@/core/context'
import { once } from '@/core/feedback'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { gotoTdkh, travelSheet } from '@/domain/towers/navigation'
import { onAccepted } from '@/core/outbox'
import { getPosition, type Position } from '@/core/position'
import { goto } from '@/core/screens'
import { getAppSetting } from '@/core/settings'
import { pagedList } from '@/kit/list/pagedList'
import { onScopeDispose, ref } from 'vue'
import { type ChannelItem, reportChannel } from './channel'
import { isSignPoint, openSignPoint } from './signPoint'

declare module '@/core/context' {
  interface Context {
    /** True where channels are patrolled tower by tower; asked for once while the client runs. */
    tongdao_dianwei_flag?: boolean
  }
}

/** Channels that the user's tasks name, or those of his periodic patrol. */
const kinds = {
  task: '/xunshi/getTongdaoXunShiListForRenwu',
  periodic: '/xunshi/getTongdaoXunShiList',
}
export type ChannelKind = keyof typeof kinds
const pageSize = 7

/** The channels around the user, with what can be done at each. */
export function channelListCtrl(kind: ChannelKind) {
  const name = ref('')
  let near: Position | undefined
  const list = pagedList<ChannelItem>(async pageNo => {
    // one fix serves all pages, or rows would change places between them
    if (pageNo === 1 || !near) near = await getPosition()
    const params = {
      signLng: near.lontitude,
      signLat: near.latitude,
      name: name.value.trim() ? name.value : '',
      pageNo,
      pageSize,
      opuserid: context.user.id,
    }
    const rows = asList(await httpBare<ChannelItem[]>({ method: 'get', url: kinds[kind], params }))
    return { rows, more: rows.length >= pageSize }
  })
  // a new sign point changes distances, and with them the order
  onScopeDispose(onAccepted(entry => void (isSignPoint(entry) && list.refresh())))

  async function byTowers() {
    context.tongdao_dianwei_flag ??= (await getAppSetting('tongdao_dianwei_flag'))?.value === '1'
    return context.tongdao_dianwei_flag
  }
  const gotoTdQiandao = once(async (channel: ChannelItem) => {
    const state = kind === 'task' && (await byTowers()) ? 'qianDao_tdkh_dwh' : 'qianDao_tdkh'
    if (kind === 'task') channel.taskFlag = 1
    goto(state, { tongdaoItem: channel })
  })

  return {
    name,
    list,
    gotoTdQiandao,
    dingweiTongdao: (channel: ChannelItem) => gotoTdkh(channel, [channel]),
    daohang: ({ signLat, signLng, name = '' }: ChannelItem) => travelSheet({ point: `${signLat},${signLng}`, name }),
    gotoDefectsReport: reportChannel,
    jiaoyanPosition: openSignPoint,
    queryHistory: () => goto('tongdaoXunshiJiluList'),
  }
}
