import { openPopup, prompt } from '@/core/feedback'
import { locals } from '@/core/locals'
import type { Commands } from '.'

declare module '@/core/locals' {
  interface StoredTexts {
    standin_drone_account: string
  }
}

const page = (title: string, hint: string, button: string, rows?: string[]) =>
  openPopup(() => import('./StagePage.vue'), { title, hint, button, rows })

type Flown = Record<string, any>
/** Ends, like the flight app, when the user closes it. */
const fly = (title: string) => async (text: string) => {
  const { towers, ops } = JSON.parse(text) as { towers?: Flown[]; ops?: Flown[] }
  const rows = (towers ?? ops ?? []).map(row =>
    String(row.towerName ?? row.tower_name ?? row.opobjname ?? row.towerNo ?? row.towerId ?? row.id),
  )
  await page(title, '真实飞行需要手机客户端和无人机，这里只列出要飞的杆塔', '结束飞行', rows)
}
const screen = (title: string) => () => page(title, '此页面需要手机客户端和无人机', '返回')

const account = 'standin_drone_account'
export const commands: Commands = {
  '22': fly('手动飞行'),
  '22-1': fly('继续飞行'),
  '23': fly('继续下载照片'),
  '33': fly('自主飞行'),
  '188DF': fly('更新航线'),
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
