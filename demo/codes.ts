import { toDataURL } from 'qrcode'
import { Reply } from './answers'
import type { World } from './world'

/** The text of a QR picture, and the lines below it. */
type Code = [text: string, ...caption: (string | undefined)[]]
const groups: { title: string; codes: (world: World) => Code[] }[] = []

/** Puts a feature's QR codes on the demo's page of things to scan. */
export const addCodes = (title: string, codes: (world: World) => Code[]) => void groups.push({ title, codes })

/** Captions hold texts that users have typed: they are escaped. */
const plain = (text = '') => text.replace(/[&<>"]/g, sign => `&#${sign.charCodeAt(0)};`)

async function figure([text, ...caption]: Code) {
  const picture = await toDataURL(text, { scale: 6 })
  const lines = caption.filter(Boolean).map(plain)
  const image = `<a href="${picture}" download="${lines.join(' ')}.png"><img src="${picture}" alt="${plain(text)}"></a>`
  return `<figure>${image}<figcaption>${lines.join('<br>')}</figcaption></figure>`
}

/** The codes as they stand now. */
export async function codesPage(world: World) {
  const parts = groups.map(async ({ title, codes }, at) => {
    const figures = await Promise.all(codes(world).map(figure))
    return `<h2 id="${at}">${title}</h2><section>${figures.join('')}</section>`
  })
  return new Reply(
    200,
    `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>演示用二维码</title><link rel="icon" href="data:,">
<style>
  body { margin: 24px; font-family: sans-serif }
  nav { display: flex; flex-wrap: wrap; gap: 12px 24px }
  section { display: flex; flex-wrap: wrap; gap: 40px }
  figure { width: 180px; margin: 0; text-align: center }
  img { width: 100% }
</style>
<h1>演示用二维码</h1>
<p>用手机扫描，或点击保存图片，再在“扫一扫”中选择它。刷新本页可看到最新状态。</p>
<nav>${groups.map(({ title }, at) => `<a href="#${at}">${title}</a>`).join('')}</nav>
${(await Promise.all(parts)).join('\n')}`,
  )
}
