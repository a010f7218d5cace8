import { context } from '@/core/context'
import { busy, pick, showToastTop } from '@/core/feedback'
import { http, ok, type Server } from '@/core/http'
import { asList } from '@/core/locals'
import { getPosition } from '@/core/position'
import { uriText } from '@/domain/danger/dangerRecord'
import { counted, serverPage } from '@/kit/list/serverPage'
import { loadOnce } from '@/kit/load/loadOnce'
import { pickOne } from '@/kit/pick/pickRows'
import { at, onCloud, type RegisterTower, towerText } from '../requests'

/** What a draft keeps of a tower. */
export const plainTower = ({ id, lineId, lineName, towerNo }: RegisterTower) => ({ id, lineId, lineName, towerNo })

/** The two ways to a tower: among the company's, or of one line where that is given; and among the ten nearest. */
export function towerPickers(server: Server, lineId?: string) {
  const { companyId } = context.user
  let near: RegisterTower[] = []
  async function getTower() {
    const { lontitude, latitude } = await getPosition()
    // the servers take the GPS position under these names
    const params = { longitudeBaidu: lontitude, latitudeBaidu: latitude, companyId }
    const url = `${onCloud(server) ? '/defect/app' : '/sys'}/chooseTowerByDistance`
    const answer = await http<RegisterTower[]>({ method: 'get', server, url, params })
    near = ok(answer, '0') ? asList(answer.t).slice(0, 10) : []
  }
  const nearby = loadOnce(getTower)

  /** How many towers come on a page: it may be fewer than are asked for. */
  let size = 0
  async function loadTower(pageNo: number, search: string) {
    let count = 0
    const page = await serverPage<RegisterTower>(pageNo, {
      method: 'post',
      // hazards have no list of their own
      ...at({ what: 'defect', server }, 'getTowerList'),
      params: { towerNo: uriText(search), companyId, lineId: lineId || undefined },
      success: '1',
      paging: counted(12),
      took: ({ t, count: beside }) => (count = Number((t as { count?: number } | undefined)?.count ?? beside)),
    })
    if ('refused' in page) return page
    if (pageNo === 1) size = page.rows.length
    return { ...page, more: page.rows.length > 0 && pageNo * size < count }
  }
  return {
    listed: () => pickOne({ title: '选择杆塔', placeholder: '输入杆塔号查找', pages: loadTower, label: towerText }),
    async nearest() {
      if (!near.length) await busy('正在查找附近杆塔...', 60_000, nearby.again)
      const found = near
      // who looks again, for his next report say, may have walked on
      near = []
      return found.length ? pick('附近杆塔', found, towerText) : void showToastTop('附近没有杆塔！')
    },
  }
}
