import { context, type User } from '@/core/context'
import { alert, busy, prompt } from '@/core/feedback'
import { ok } from '@/core/http'
import { installation } from '@/core/installation'
import { acceptLogin, askLogin, DisConnectVPN, forgetSession } from '@/core/session'
import { connectVpn } from '@/plugins/vpn'

/**
 * Goes on as another account that has logged in on this phone before, through its own VPN where it has one. When that
 * fails the present user stays logged in, with his VPN as it was.
 */
export async function logInAs(account: User) {
  const password = await prompt('切换账号', `请输入${account.empName}的密码`, { secret: true })
  if (!password) return
  const { vpnPassword } = await installation()
  const connect = ({ loginName, vpnAddress = '' }: User) => connectVpn(loginName, vpnPassword, 0, vpnAddress, true)
  const before = { ...context.user }

  await busy('加载中...', 60_000, async () => {
    let changed = false
    try {
      if (account.vpnAddress) {
        DisConnectVPN()
        const failed = await connect(account).then(
          () => false,
          () => true,
        )
        if (failed) return void alert('用户登录', 'VPN连接失败，请稍后再试!')
      }
      context.currentAddress = account.vpnAddress ?? ''
      const answer = await askLogin(account.loginName, password)
      if (!ok(answer, '1') || !answer.t?.user) return void alert('用户登录', answer.flag || '手机号码或密码错误!')
      changed = true
      forgetSession()
      context.IMConnectionFlag = false
      await acceptLogin(answer.t, '0', 'password')
    } finally {
      if (!changed) {
        context.currentAddress = before.vpnAddress ?? ''
        if (account.vpnAddress && before.vpnAddress) void connect(before).catch(() => {})
      }
    }
  })
}
