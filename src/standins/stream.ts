/*
 * Tells the user in a popup that live video cannot play here, listing the comma-separated parts of
 * the received text.
 */
import { openPopup } from '@/core/feedback'
import type { Commands } from '.'

export const commands: Commands = {
  async 'StreamPlayer play'(text: string) {
    const hint = '浏览器不能播放摄像头的实时视频，播放需要手机客户端。播放器收到：'
    await openPopup(() => import('./StagePage.vue'), { title: '实时视频', hint, rows: text.split(','), button: '关闭' })
  },
}
