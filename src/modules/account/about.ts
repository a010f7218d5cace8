/*
 * Compares the installed version with the server's and offers the update. `load` runs when the
 * screen opens and fills the state; `update` runs it again if no version has arrived yet, then
 * asks the user and starts the installer.
 */
import { context } from '@/core/context'
import { busy, confirm, showToastTop } from '@/core/feedback'
import { banbenGengxinAction, getServerAppversion, isNewer } from '@/core/version'
import { phone } from '@/plugins/phone'
import { getSdkVersion } from '@/plugins/shell'
import { reactive } from 'vue'

export function aboutCtrl() {
  const state = reactive({
    installed: context.appVersion ?? '',
    newest: '',
    /** True once the server has announced a newer version. */
    offered: false,
    remarks: '',
  })
  async function load() {
    // The phone is asked only when the context had no version.
    state.installed ||= await phone.appVersion()
    const server = await getServerAppversion()
    // Leaves `newest` empty, and by that `update` knows that it has to ask again.
    if (!server) return
    state.newest = server.value
    state.remarks = server.remarks ?? ''
    state.offered = isNewer(server.value, state.installed)
  }
  void load()

  async function update() {
    // the newest version is not known yet
    if (!state.newest) await busy('加载中...', load)
    if (!state.offered) return showToastTop('当前已是最新版本!')
    if (!(await confirm('版本更新', '检测到有新版本,是否更新最新版本?', { cancel: '否', ok: '是' }))) return
    // For a shell other than V4 and V5 the update ends here without opening anything.
    const shell = await getSdkVersion()
    if (shell === 'V4' || shell === 'V5') await banbenGengxinAction(shell === 'V5' ? 5 : 4)
  }
  return { state, update }
}
