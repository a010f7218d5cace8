import { setting } from '@/core/locals'

/** Users of the O&M edition ("YJ") have reports, reviews and lists of their own. */
export const isOM = () => String(setting('setting_YJDangerFlag')) === '1'
/** Users of the usual edition. Where the server names neither, some lists and the maps open the screens of O&M. */
export const isUsual = () => String(setting('setting_YJDangerFlag')) === '0'
