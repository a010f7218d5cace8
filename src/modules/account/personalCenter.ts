import { context, isProvincial, keptAtLogout } from '@/core/context'
import { confirm, showToastTop } from '@/core/feedback'
import { offerOffline } from '@/core/offlineMode'
import { goto, onShown } from '@/core/screens'
import { phone } from '@/plugins/phone'
import { flight } from '@/plugins/flight'
import { computed, ref } from 'vue'
import { changePicture, pictureOf } from './picture'

declare module '@/core/context' {
  interface Context {
    /** The name of the open page, on screens with a strip of pages at the bottom. */
    currentHtml?: string
    /** Whether the flight app fetches the photos of its flights. */
    isNeedDownImg?: boolean
  }
}
// the flight app keeps it too, whoever is logged in
keptAtLogout('isNeedDownImg')

export function personalCenterCtrl() {
  /** The account of the drone maker that the flight app is signed in with. */
  const account = ref('')
  /** What the offline entry says: "离线" to go offline, "在线" once that has been tapped. */
  const offLineName = ref('')
  function opened() {
    // 我的消息 then opens on the unread ones
    context.type = 1
    context.currentHtml = 'center'
    offLineName.value = '离线'
  }
  opened()
  onShown(opened)
  context.isNeedDownImg ??= true
  flight.account().then(
    name => {
      if (name) account.value = `(${name})`
    },
    () => {},
  )

  async function toDo() {
    if (!phone.isCutOff()) return goto(isProvincial() ? 'backLog' : 'dshwjlistDangerRecord')
    await offerOffline('离线模式', '网络已经断开，是否进入离线模式')
  }
  function offline() {
    context.alreadyClickOffline = true
    offLineName.value = '在线'
    goto('offlineIndex')
  }
  function downloadPhotos(on: boolean) {
    context.isNeedDownImg = on
    return flight.downloadPhotos(on).catch(() => {})
  }

  /** Two quick taps count as one: each would have the flight app ask for an account. */
  let wasJustTapped = false
  async function switchAccount() {
    if (wasJustTapped) return
    wasJustTapped = true
    setTimeout(() => (wasJustTapped = false), 500)
    const question = `当前账号为${account.value}是否确定切换当前账号?`
    if (account.value && !(await confirm('温馨提示', question, { cancel: '否', ok: '是' }))) return
    const name = await flight.switchAccount(context.user).catch(() => '')
    if (!name) return
    account.value = name
    showToastTop('账号切换成功')
  }

  return {
    picture: computed(() => pictureOf(context.user)),
    changePicture: () => changePicture('/image/upload'),
    account,
    offLineName,
    password: () => goto('modify'),
    information: () => goto('myInfo'),
    towers: () => goto('myTower'),
    toDo,
    offline,
    downloadPhotos,
    switchAccount,
  }
}
