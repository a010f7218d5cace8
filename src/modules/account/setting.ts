import { context, keptAtLogout } from '@/core/context'
import { alert, choose, confirm, loading, once, pick, showToastTop } from '@/core/feedback'
import { locals, saveSetting, storedList } from '@/core/locals'
import { exitLogin } from '@/core/session'
import { setInitialScale } from '@/core/start'
import { openTracks } from '@/domain/local/tracks'
import { messagesUnsent } from '@/domain/local/messages'
import { chooseFormLeft, formsBegun, isLeaveBegun, recordsBegun, recordsStored } from '@/domain/local/waiting'
import { change, keepUser } from './change'
import { logInAs } from './logInAs'

declare module '@/core/context' {
  interface Context {
    /** Lets the photos of a flight go up although the drone's storage card is not connected. */
    uploadLackPicFlag?: boolean
  }
}
keptAtLogout('uploadLackPicFlag')

const scales = [
  { label: '特小', percent: 60 },
  { label: '小', percent: 80 },
  { label: '正常', percent: 100 },
  { label: '大', percent: 120 },
  { label: '特大', percent: 140 },
  { label: '极大', percent: 160 },
]

/** What the phone's database counts: 0 where it does not answer within a second, as on a desktop that has none. */
function counted(count: Promise<number>) {
  const noneAfterASecond = new Promise<number>(resolve => setTimeout(resolve, 1000, 0))
  return Promise.race([count.catch(() => 0), noneAfterASecond])
}
/**
 * Returns what a user reads before he leaves his account: how many of his records and messages are only on this phone,
 * which he may be about to hand in. Undefined while he records a track, which he has to stop first.
 */
async function unsentNote() {
  const tracks = counted(openTracks().then(({ length }) => length))
  const stored = counted(recordsStored())
  // several open tracks can only be left over from a fault: they hold nobody back
  if ((await tracks) === 1) {
    await alert('温馨提示', '有轨迹正在采集，请先停止?')
    return undefined
  }
  const records = (await stored) + recordsBegun() + Number(isLeaveBegun())
  const messages = messagesUnsent()
  const left = [records && `${records}条记录未上传`, messages && `${messages}条聊天消息未发送`].filter(Boolean)
  return left.length ? `还有${left.join('、')}，只保存在这部手机上。` : ''
}

/** Logs out. The screen is covered until the server has answered, so that the login opens over no other screen. */
async function exit() {
  await loading(exitLogin)
  if (context.user.id) showToastTop('退出未成功，请稍后再试!')
}

export function settingCtrl() {
  const accounts = storedList('userList')

  /** Offers the accounts that have logged in on this phone. */
  const switchAccount = once(async () => {
    const unsent = await unsentNote()
    if (unsent === undefined) return
    const others = accounts.filter(account => account.id !== context.user.id)
    const ways = [
      ...others.map(({ empName, loginName }) => `${empName}（${loginName}）`),
      '其他账号',
      '清除登录记录并退出',
    ]
    const way = await choose(
      unsent || '切换账号',
      ways.map(text => ({ text })),
    )
    if (way === undefined) return
    if (way < others.length) return logInAs(others[way])
    const clearsAccounts = way === ways.length - 1
    if (clearsAccounts) {
      locals.remove('userList')
      accounts.length = 0
    }
    await exit()
  })
  const logout = once(async () => {
    const unsent = await unsentNote()
    if (unsent === undefined) return
    const begun = formsBegun().filter(({ wayBack }) => wayBack)
    const other = begun.length ? { text: '查看未提交的记录', act: () => chooseFormLeft(begun) } : undefined
    if (!unsent || (await confirm('退出登录', `${unsent}仍要退出登录吗？`, { ok: '退出登录', other }))) await exit()
  })

  async function textSize() {
    const scale = await pick('请选择', scales, ({ label }) => label)
    if (!scale) return
    saveSetting('initialScale_local', scale.percent)
    await setInitialScale(scale.percent)
  }
  async function receiveMessages(on: boolean) {
    const messageFlag = on ? '1' : '0'
    const params = { id: context.user.id, messageFlag }
    const save = { method: 'post', url: '/sys/updateMessageFlag', params, success: 'any' } as const
    await change(context.user, 'messageFlag', messageFlag, save)
    keepUser()
  }
  return { switchAccount, logout, textSize, receiveMessages }
}
