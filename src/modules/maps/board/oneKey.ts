import { computed } from 'vue'
import { context, onLogout } from '@/core/context'
import { alert, busy, confirm, once } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { getPosition } from '@/core/position'
import { getAppSetting } from '@/core/settings'
import { towersAround } from '@/domain/maps/towers'

declare module '@/core/context' {
  interface Context {
    /** Whether the deployment has the check-in with one key. Undefined until the server has been asked. */
    showYijianqiandaoFlag?: boolean
  }
}
const title = '一键签到'
const timeout = 300_000
/** The towers of a check-in whose answer got lost. Where they are closed to the next one it has arrived, or a colleague's. */
let unanswered: string[] = []
onLogout(() => {
  unanswered = []
})

async function yijianqiandao() {
  const { position, towersNear } = await busy('加载中...', async () => {
    const here = await getPosition()
    return { position: here, towersNear: await towersAround(here.lontitude, here.latitude) }
  })
  // `canzxxs` marks the towers that are closed to this check-in
  const towers = asList(towersNear).filter(tower => !tower.canzxxs)
  const signed = asList(towersNear).filter(tower => tower.canzxxs && unanswered.includes(tower.id)).length
  const before = signed ? `上次签到未收到答复，其中${signed}基杆塔现已有签到记录` : undefined
  if (!towers.length) return alert(title, before ?? '附近暂无可签到杆塔')
  const names = towers.map(tower => tower.towerName).join('\n')
  if (!(await confirm(`本次待签到${towers.length}基杆塔`, names, { ok: '确认', emphasis: before }))) return

  const { user } = context
  const params = {
    time: '',
    userid: user.id,
    username: user.empName,
    groupid: user.office?.id,
    latitude: position.latitude,
    lontitude: position.lontitude,
    addr: position.addr ?? '',
    province: position.province ?? '',
    city: position.city ?? '',
    district: position.district ?? '',
    towerIds: towers.map(tower => `${tower.id},`).join(''),
  }
  unanswered = towers.map(tower => tower.id)
  const answer = await busy('加载中...', () => http({ method: 'post', url: '/xunshi/signTowerZXXJ', params, timeout }))
  unanswered = []
  if (!ok(answer, '0')) return alert(title, answer.flag || '签到失败')
  await alert(title, /^\d/.test(String(answer.flag)) ? `本次签到${answer.flag}基杆塔` : '签到成功')
}

/** Checks the user in at all towers near him, if the deployment has the check-in with one key. */
export function oneKeySignIn() {
  /** Asks once whether the deployment has it. */
  async function activeSomeCheck() {
    if (context.showYijianqiandaoFlag !== undefined) return
    const setting = await getAppSetting('can_yjqd_flag')
    context.showYijianqiandaoFlag = String(setting?.value) === '1'
  }
  void activeSomeCheck()
  return { canSignIn: computed(() => !!context.showYijianqiandaoFlag), yijianqiandao: once(yijianqiandao) }
}
