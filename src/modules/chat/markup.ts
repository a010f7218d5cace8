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
  for (const match of content.matchAll(forms)) {
    const [entry, address, name, seconds] = match
    text(end, match.index)
    if (address) parts.push({ kind: 'picture', address })
    else parts.push({ kind: 'voice', name, seconds: Number(seconds), width: voiceWidth(Number(seconds)) })
    end = match.index + entry.length
  }
  text(end)
  return parts
}

const standIns = { picture: '[图片]', voice: '[语音]' }
/** A message in one line, for the list of conversations. */
export const summary = (content: string) =>
  partsOf(content)
    .map(part => (part.kind === 'text' ? part.text : standIns[part.kind]))
    .join('')
