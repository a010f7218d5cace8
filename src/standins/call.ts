import { openPopup } from '@/core/feedback'
import type { Commands } from '.'

export const commands: Commands = {
  async '13'() {
    const hint = '浏览器不能播放和推送通话的视频流，通话需要手机客户端'
    await openPopup(() => import('./StagePage.vue'), { title: '视频通话', hint, button: '挂断' })
    return 'ok'
  },
}
