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
  const from = answer.t
  const take = (value: string | number, set: (value: string | number) => void) => {
    if (!numeric(value)) return
    set(value)
    context.photo = { ...photo }
    locals.setObject('photo_settings', photo)
  }
  take(from.system_app_shuiying, value => (photo.options.shuiying = value))
  take(from.system_app_fx_shuiying, value => (photo.dangerOptions.shuiying = value))
  // without a resolution the settings that follow it are left as they are
  if (typeof from.system_app_takephoto_fbl !== 'string') return
  const [width, height] = from.system_app_takephoto_fbl.split('*')
  if (numeric(width) && numeric(height)) {
    take(width, () => {
      for (const set of [photo.options, photo.dangerOptions])
        Object.assign(set, { targetWidth: width, targetHeight: height })
    })
  }
  take(from.system_app_xunshi_quality, value => (photo.options.quality = value))
  take(from.system_app_danger_quality, value => (photo.dangerOptions.quality = value))
  if (numeric(from.can_zy_huxun)) saveSetting('canzyhuxun', from.can_zy_huxun)
}
