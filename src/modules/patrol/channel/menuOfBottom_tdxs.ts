import { gotoTdkh } from '@/domain/towers/navigation'
import { switchTo } from '@/core/screens'
import { rememberedTabs } from '@/kit/screen/strip'

/** The tabs of the channel pages; `ChannelItem` says what a channel is. */
export const menuOfBottom_tdxsCtrl = () =>
  rememberedTabs(
    [
      { key: 'zhouqi', label: '周期通道', icon: 'clock-o', url: 'tongdaoXunshiList', item: 'zhouqi' },
      { key: 'teshu', label: '任务通道', icon: 'todo-list-o', url: 'tongdaoXunshiForRenWuList', item: 'teshu' },
      {
        key: 'map',
        label: '通道地图',
        icon: 'location-o',
        url: 'tongdaoXunshiMap',
        item: 'map',
        // around the user, not around a channel, and in place of the page that is open
        open: () => gotoTdkh(undefined, [], switchTo),
      },
      {
        key: 'xunshijilu',
        label: '巡视记录',
        icon: 'records-o',
        url: 'tongdaoXunshiJiluList',
        item: 'xunshijilu',
      },
    ],
    'tongdaourl_tdxs',
    'tiaozhanPage_tdxs',
  )
