/*
 * Shares links, texts and files through the browser's dialog, and falls back where that is missing
 * or fails: texts go to the clipboard or, if that is refused too, into an alert; files are handed
 * to `files.open` one by one.
 */
import { alert, toast } from '@/core/feedback'
import { files } from '@/plugins/files'
import type { Commands } from '.'

/** The browser's share dialog; false where there is none for this. */
async function dialog(what: ShareData) {
  if (!navigator.canShare?.(what)) return false
  // Closing the dialog is the user's choice: `AbortError` counts as done, so no fallback follows.
  return navigator.share(what).then(
    () => true,
    failure => failure.name === 'AbortError',
  )
}
async function shareText(text: string, title?: string, url?: string) {
  if (await dialog({ title, text, ...(url && { url }) })) return 'ok'
  const all = [title, text, url].filter(Boolean).join('\n')
  try {
    await navigator.clipboard.writeText(all)
    toast('内容已复制，可粘贴到聊天应用中', 'middle')
  } catch {
    void alert('分享', all)
  }
  return 'ok'
}

export const commands: Commands = {
  // '20' shares a link card, '99' a text, and '170' files or, with kind 1, a text
  '20': (_kind: string, url: string, title: string, text: string) => shareText(text, title, url),
  '99': (text: string) => shareText(text),
  async '170'(kind: string | number, content: string) {
    if (String(kind) === '1') return shareText(content)
    const paths = content.split(',')
    const shared = await Promise.all(
      paths.map(async path => {
        const file = await files.read(path)
        // A path such as `photos/a.jpg` is shared under the name `a.jpg`.
        return new File([file], path.split('/').pop()!, { type: file.type })
      }),
    )
    if (await dialog({ files: shared })) return 'ok'
    for (const path of paths) await files.open(path, 'application/octet-stream')
    toast('文件已保存到下载目录，可从聊天应用中发送', 'middle')
    return 'ok'
  },
}
