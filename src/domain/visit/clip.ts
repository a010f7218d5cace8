import { choose } from '@/core/feedback'
import { recordClip } from '@/plugins/camera'
import { phone } from '@/plugins/phone'

const seconds = 30

/** Films a clip for a patrol record; nothing when the user gave up. */
export async function filmClip() {
  const android = phone.isAndroid()
  // the one button says how long the clip may be
  if (android && (await choose('录像选择', [{ text: `高清录像(最长录制${seconds}秒)` }])) === undefined) return
  const quality = android ? 0 : 1 // Android phones are slow at long clips in full quality
  return recordClip(seconds, quality)
}
