import { confirm } from '@/core/feedback'

/** The browser's own file dialog; nothing when the user closes it. */
export async function pickFile(accept = ''): Promise<File | undefined> {
  // browsers open the dialog only in answer to a tap, and the one that led here may be too long ago
  if (
    navigator.userActivation?.isActive === false &&
    !(await confirm('选择文件', '请从手机中选择文件', { ok: '选择' }))
  )
    return
  return new Promise(resolve => {
    const input = Object.assign(document.createElement('input'), { type: 'file', accept })
    input.onchange = () => resolve(input.files?.[0])
    input.oncancel = () => resolve(undefined)
    input.click()
  })
}
