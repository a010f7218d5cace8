import { context } from '@/core/context'
import { busy, showToastTop } from '@/core/feedback'
import { http, httpBare } from '@/core/http'
import { reactive } from 'vue'
import type { CheckInTarget } from '@/domain/visit/target'
import { openReport } from '@/domain/visit/towerLinks'
import { simplePage, towerVisit } from '@/domain/visit/towerVisit'

type Rows = Record<string, any>[]

/** The second page of a tower: the visit in its simpler form, beside the tower's dangers and crossings. */
export function qiandao_yiganliutaCtrl() {
  const visit = towerVisit(context.qianDaoTowerParams as CheckInTarget, simplePage)
  const { item } = visit.state

  async function openDangers(pageSize: number): Promise<Rows> {
    const params = {
      current: context.user.id,
      pageSize,
      pageNo: 1,
      recordTower: item.id,
      doListType: '6',
      fromQiandao: 1,
    }
    const answer = await http<{ list?: Rows }>({
      method: 'get',
      url: '/user/findDangerForQianDao',
      params,
      timeout: 60_000,
    })
    return answer.t?.list ?? []
  }
  const crossings = async () => {
    const params = { towerId: item.id }
    const rows = await httpBare<Rows>({ method: 'get', url: '/xunshi/findKuayueByTowerId', params, timeout: 60_000 })
    return Array.isArray(rows) ? rows : []
  }

  /** A section loads when it is first opened, and is then only shown and hidden. */
  const section = (load: () => Promise<Rows>, none: string) =>
    reactive({
      open: false,
      rows: undefined as Rows | undefined,
      async toggle() {
        this.open = !this.open
        if (!this.open || this.rows) return
        this.rows = await busy('加载中...', 60_000, load)
        if (!this.rows.length) showToastTop(none)
      },
    })
  const dangers = section(() => openDangers(99), '本杆塔暂无需要处理的隐患缺陷记录')
  const kuayue = section(crossings, '本杆塔暂无交叉跨越记录')
  const photos = reactive({ open: true, toggle: () => (photos.open = !photos.open) })

  async function showfenxianlist() {
    item.dangers = (await openDangers(3)) as CheckInTarget['dangers']
  }
  if (!item.notQueryDanger) void showfenxianlist()

  return { ...visit, dangers, kuayue, photos, gotoDefectsReport: () => openReport(item, 'defectsReport') }
}
