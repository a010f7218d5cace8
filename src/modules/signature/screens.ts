import { signState } from '@/kit/signature/signState'

export const screens = {
  sign: signState(() => import('./sign'), 'signCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
