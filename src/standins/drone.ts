import { busy, openPopup, prompt } from '@/core/feedback'
import { locals } from '@/core/locals'
import type { Machine } from '@/domain/flight/machine'
import type { Commands } from '.'
import {
  cardFolder,
  clearInvalidImg,
  type Conduct,
  entriesOf,
  fetchPhotos,
  type FlightType,
  logFlight,
  nameOf,
  type Painter,
} from './flightLog'

declare module '@/core/locals' {
  interface StoredTexts {
    standin_drone_account: string
  }
}

const page = (title: string, hint: string, button: string, rows?: string[]) =>
  openPopup(() => import('./StagePage.vue'), { title, hint, button, rows })

/** A tower against the sky, with what the photo is meant to show written on it. */
const paint: Painter = async (tower, part, width) => {
  const canvas = Object.assign(document.createElement('canvas'), { width, height: width * 0.75 })
  const pen = canvas.getContext('2d')!
  pen.scale(width / 320, width / 320)
  const sky = pen.createLinearGradient(0, 0, 0, 240)
  for (const [at, colour] of [
    [0, '#5d9bd6'],
    [0.75, '#d5e8f7'],
    [0.76, '#6f9450'],
    [1, '#42632f'],
  ] as const)
    sky.addColorStop(at, colour)
  pen.fillStyle = sky
  pen.fillRect(0, 0, 320, 240)
  Object.assign(pen, { strokeStyle: '#36434f', lineWidth: 2.5 })
  pen.stroke(new Path2D('M160 20 130 200M160 20l30 180M110 60h100M100 95h120M0 85q110 10 110-25m100 0q0 35 110 25'))
  pen.stroke(new Path2D('M147 95l33 45h-40l50 60m-17-105-33 45m40 0-50 60'))
  Object.assign(pen, { fillStyle: '#fff', font: '600 15px sans-serif' })
  pen.fillText(`模拟照片 ${part}`, 8, 214)
  pen.fillText(tower, 8, 233)
  return new Promise(done => canvas.toBlob(picture => done(picture!), 'image/jpeg', 0.8))
}

/** Opens the page that stands for the flight app, until the user closes it. Whoever goes back has flown nothing. */
const fly = (title: string, flightType: FlightType) => async (text: string) => {
  const machine = JSON.parse(text) as Machine
  const rows = entriesOf(machine).map(nameOf)
  const conduct = await openPopup<Conduct>(() => import('./FlightPage.vue'), { title, rows })
  if (conduct) await busy('模拟飞行中...', () => logFlight(machine, flightType, conduct, paint))
}
const listing = (title: string, hint: string, text: string) =>
  page(title, hint, '完成', entriesOf(JSON.parse(text)).map(nameOf))
async function download(text: string) {
  await listing('继续下载照片', '这是模拟下载：真实下载需要手机客户端和无人机。', text)
  await busy('模拟下载中...', () => fetchPhotos(JSON.parse(text), paint))
}
const screen = (title: string) => () => page(title, '此页面需要手机客户端和无人机', '返回')

const account = 'standin_drone_account'
export const commands: Commands = {
  '22': fly('手动飞行', '1'),
  '22-1': fly('继续飞行', '1'),
  '23': download,
  '33': fly('自主飞行', '2'),
  '188DF': (text: string) => listing('更新航线', '更新航线需要手机客户端和无人机，这里只列出杆塔', text),
  '888888': (text: string) => cardFolder(JSON.parse(text).opids),
  clearInvalidImg,
  '250': screen('无人机通道'),
  df66: screen('无人机隐患点'),
  luping88: screen('无人机录屏'),
  getDjiAccount: () => locals.get(account) ?? '',
  async switchAccount() {
    const name = await prompt('切换无人机账号', '', { value: locals.get(account) ?? '', placeholder: '请输入账号' })
    if (name?.trim()) locals.set(account, name.trim())
    return name?.trim() ?? ''
  },
}
