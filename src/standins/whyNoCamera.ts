/**
 * What the user can do where no camera opens: something else (`instead`); and whoever has refused it by mistake has to
 * know that it is not broken. A clip needs the microphone too.
 */
export function whyNoCamera(failure: unknown, instead: string, withSound = false) {
  if ((failure as Error | undefined)?.name !== 'NotAllowedError') return `没有可用的相机，请${instead}`
  return `没有相机${withSound ? '或麦克风' : ''}权限，请在手机设置中允许，或${instead}`
}
