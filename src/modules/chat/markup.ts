/**
 * The text of a chat message may hold a picture or a voice message in a notation that all clients share. What people
 * and servers send is only ever read for these forms; everything else is plain text.
 */
export type Part =
  | { kind: 'text'; text: string }
  /** A full address, or a path on the chat server. */
  | { kind: 'picture'; address: string }
  | { kind: 'voice'; name: string; seconds: number; width: number }

const voiceWidth = (seconds: number) => seconds * 10 + 90

export const pictureEntry = (address: string) => `img[${address}]`
export const voiceEntry = (name: string, seconds: number) =>
  `[pre id=${name} onclick=playThis(this) class=test style=width:${voiceWidth(seconds)}px;` +
  `margin-top:10px;margin-left:0px;margin-right:0px;]${seconds}s&emsp;点击播放[/pre]`

const forms = /img\[((?:https?:\/)?\/[^\s[\]]+)\]|\[pre id=([\w.-]+) [^[\]]*\](\d+)s&emsp;点击播放\[\/pre\]/g

export function partsOf(content: string): Part[] {
  const parts: Part[] = []
  const text = (from: number, to?: number) => {
    if (content.slice(from, to)) parts.push({ kind: 'text', text: content.slice(from, to) })
  }
  let end = 0
  for (const found of content.matchAll(forms)) {
    const [all, address, name, seconds] = found
    text(end, found.index)
    if (address) parts.push({ kind: 'picture', address })
    else parts.push({ kind: 'voice', name, seconds: Number(seconds), width: voiceWidth(Number(seconds)) })
    end = found.index + all.length
  }
  text(end)
  return parts
}

/** A message in one line, for the list of conversations. */
export const summary = (content: string) =>
  partsOf(content)
    .map(part => (part.kind === 'text' ? part.text : part.kind === 'picture' ? '[图片]' : '[语音]'))
    .join('')
