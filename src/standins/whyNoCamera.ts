import { onBeforeUnmount } from 'vue'

/**
 * Says why no camera opens, and what the user can do `instead`. Whoever has refused the permission by mistake learns
 * where to give it. A clip needs the microphone too.
 */
export function whyNoCamera(failure: unknown, instead: string, withSound = false) {
  if ((failure as Error | undefined)?.name !== 'NotAllowedError') return `没有可用的相机，请${instead}`
  return `没有相机${withSound ? '或麦克风' : ''}权限，请在手机设置中允许，或${instead}`
}

/** Runs on each return to the page: the user may have given the permission in the phone's settings meanwhile. */
export function onReturn(run: () => unknown) {
  const look = () => document.visibilityState === 'visible' && run()
  document.addEventListener('visibilitychange', look)
  onBeforeUnmount(() => document.removeEventListener('visibilitychange', look))
}
