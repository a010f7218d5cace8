import { alert } from '@/core/feedback'
import { rethrowFault } from '@/plugins/phone'
import { scan } from '@/plugins/scanner'

/**
 * The text of a QR code that the user scans: `const code = await scanText()`. Nothing when he gave up. Nothing either
 * when the code cannot be read: then `unreadable` runs, and the user is told.
 */
export async function scanText(unreadable?: () => void) {
  const result = await scan().catch(failure => rethrowFault(failure) ?? { text: '' })
  if (typeof result?.text === 'string') return result.text || undefined
  unreadable?.()
  void alert('二维码扫描', '您扫描的二维码无法识别')
}
