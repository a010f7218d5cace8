import { command } from './command'

export const shareCard = (kind: string, link: string, title: string, text: string, thumbnail: string) =>
  command('20', kind, link, title, text, thumbnail)
export const shareText = (text: string) => command('99', text)
/** Kind 1 a text, 2 pictures, else files; the local paths joined by ",". */
export const shareFiles = (kind: string | number, content: string) => command('170', kind, content)
