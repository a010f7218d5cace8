import { askLogin } from '@/core/assumed'
import { context } from '@/core/context'
import { alert, busy, prompt } from '@/core/feedback'
import { installation } from '@/core/installation'
import { currentScreen, goto } from '@/core/screens'
import { acceptLogin, disConnectVPN, isActive, type RecentUser } from '@/core/session'
import { connectVpn } from '@/plugins/vpn'

/**
 * Logs in as another account that has been used on this phone, through its own VPN where it has one. When that fails,
 * the present user stays logged in and his VPN is connected again.
 */
export async function logInAs(account: RecentUser) {
  const password = await prompt('切换账号', `请输入${account.empName}的密码`, { secret: true, required: true })
  if (!password) return
  const { vpnPassword } = await installation()
  function connect({ loginName, vpnAddress = '' }: Pick<RecentUser, 'loginName' | 'vpnAddress'>) {
    const fromLogin = 0
    const isLastAddress = true
    return connectVpn(loginName, vpnPassword, fromLogin, vpnAddress, isLastAddress)
  }
  const before = { ...context.user }

  await busy('加载中...', async () => {
    let isLoggedIn = false
    try {
      if (account.vpnAddress) {
        disConnectVPN()
        const connected = await connect(account).then(
          () => true,
          () => false,
        )
        if (!connected) return void alert('用户登录', 'VPN连接失败，请稍后再试!')
      }
      context.currentAddress = account.vpnAddress ?? ''
      const accepted = await askLogin(account.loginName, password)
      if (!accepted || !isActive(accepted.user)) return
      isLoggedIn = true
      await acceptLogin(accepted).finally(() => {
        // the new user's home could not be opened: the login takes the place of the former user's forms
        if (currentScreen() !== 'index') goto('login')
      })
    } finally {
      if (!isLoggedIn) {
        context.currentAddress = before.vpnAddress ?? ''
        if (account.vpnAddress && before.vpnAddress) void connect(before).catch(() => {})
        else if (account.vpnAddress) disConnectVPN()
      }
    }
  })
}
