import { setting } from '@/core/locals'

/** Users of the O&M edition ("YJ") have reports, reviews and lists of their own. */
export const isOM = () => String(setting('setting_YJDangerFlag')) === '1'
