import type { CameraOptions } from '@/plugins/camera'
import { context, keptAtLogout } from './context'
import { http, ok } from './http'
import { locals, saveSetting } from './locals'
import { isOffLine } from './offlineMode'

declare module './locals' {
  interface Stored {
    /** The key also fits the pattern `<user id>_settings`, so its type must fit that of a user's settings. */
    photo_settings: PhotoSettings & { isOffLine?: never }
  }
  interface Settings {
    canzyhuxun: string | number
  }
}

interface PhotoSettings {
  options: CameraOptions
  dangerOptions: CameraOptions
}
const defaultPhoto = (): PhotoSettings => {
  const size = { targetWidth: 2160, targetHeight: 2160, shuiying: '1' }
  return { options: { ...size, quality: 80 }, dangerOptions: { ...size, quality: 100 } }
}
declare module './context' {
  interface Context {
    photo: PhotoSettings
  }
}
keptAtLogout('photo')
context.photo = defaultPhoto()

const numeric = (value: unknown) =>
  (typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')) && Number.isFinite(Number(value))

/** Builds the camera options anew from the server's photo settings; offline from the copy of the last time. */
export async function initTakePhotoSetting() {
  const photo = defaultPhoto()
  context.photo = photo
  if (isOffLine()) {
    const kept = locals.getObject('photo_settings')
    if (kept.options && kept.dangerOptions) context.photo = kept as PhotoSettings
    return
  }
  const answer = await http<Record<string, string | number>>({ method: 'get', url: '/sys/getSettings' })
  if (!ok(answer, '1') || !answer.t) return
  const settings = answer.t
  /** Takes over what the server has set, where it is a number. */
  function change(options: CameraOptions, changes: Partial<CameraOptions>) {
    if (!Object.values(changes).every(numeric)) return
    Object.assign(options, changes)
    context.photo = { ...photo }
    locals.setObject('photo_settings', photo)
  }
  const { options, dangerOptions } = photo
  change(options, { shuiying: settings.system_app_shuiying })
  change(dangerOptions, { shuiying: settings.system_app_fx_shuiying })
  // without a resolution the settings that follow it are left as they are
  if (typeof settings.system_app_takephoto_fbl !== 'string') return
  const [targetWidth, targetHeight] = settings.system_app_takephoto_fbl.split('*')
  change(options, { targetWidth, targetHeight })
  change(dangerOptions, { targetWidth, targetHeight })
  change(options, { quality: settings.system_app_xunshi_quality })
  change(dangerOptions, { quality: settings.system_app_danger_quality })
  if (numeric(settings.can_zy_huxun)) saveSetting('canzyhuxun', settings.can_zy_huxun)
}
