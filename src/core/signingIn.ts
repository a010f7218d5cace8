import { phone } from '@/plugins/phone'
import { connectVpn } from '@/plugins/vpn'
import { askLogin } from './assumed'
import { context } from './context'
import { getPlatFormList, loadProgram, type Program, saveProgram, settingsRenewed } from './deployments'
import { alert, busy, once, pick, showToastTop } from './feedback'
import { installation } from './installation'
import { goto } from './screens'
import { acceptLogin } from './session'

/** A list of deployments may begin with this title: whoever takes that entry has chosen none. */
const none = '选择地市'

/** What the buttons of the login do. */
export function signingIn(form: { empName: string; password: string }) {
  let programs: Program[] | undefined
  const fetchPrograms = async () => (programs = await getPlatFormList())
  async function choose() {
    const list = programs ?? (await busy('加载中...', fetchPrograms))
    const program = list && (await pick('切换地市', list, entry => entry._title))
    if (!program) return
    saveProgram(program)
    void loadProgram('production')
    context.city = program._title
  }
  /** From here on requests go to the chosen deployment. False when none is chosen. */
  function useDeployment() {
    if (!context.city || context.city === none) {
      void alert('切换地市', '请先选择地市!')
      return false
    }
    void loadProgram('production')
    return true
  }

  const login = once(async () => {
    if (phone.isCutOff()) return showToastTop('请检查一下网络是否连接!')
    if (!useDeployment()) return
    if (!form.empName.trim() || !form.password) return alert('用户登录', '手机号码或密码不能为空!')
    await busy('加载中...', async () => {
      context.currentAddress = ''
      if (context.isUseVpn) {
        if (!(await throughVpn())) return
        // the deployment's settings could not be had without the VPN
        if (!settingsRenewed()) void loadProgram('production')
      }
      const accepted = await askLogin(form.empName.trim(), form.password)
      if (accepted) await acceptLogin(accepted)
    })
  })
  /** Tries the VPN's addresses one after the other until one connects, or the phone gives another answer than "next". */
  async function throughVpn() {
    const { vpnUrlArray, vpnPassword } = await installation()
    for (const [index, address] of vpnUrlArray.entries()) {
      const last = index === vpnUrlArray.length - 1
      const fromLogin = 1
      const answer = await connectVpn(form.empName.trim(), vpnPassword, fromLogin, address, last).catch(() => 'failed')
      if (answer === 'ok') {
        context.currentAddress = address
        return true
      }
      if (answer !== 'next') break
    }
    void alert('用户登录', 'VPN连接失败，请稍后再试!')
    return false
  }

  function forgetPassword() {
    if (useDeployment()) goto('modifyPassword')
  }
  return { fetchPrograms, choose, login, forgetPassword }
}
