import { context } from '@/core/context'
import { decodedTwice } from '@/core/decodedTwice'
import type { Server } from '@/core/http'
import { nearTowers, towersAround, towersNear } from '@/domain/towers/nearChoice'
import { towerText } from '@/domain/towers/records'
import { counted, serverPage } from '@/kit/list'
import { keepFound, lastFound } from '@/kit/load'
import { pickOne } from '@/kit/pick/pickRows'
import { addressIn, onCloud, type RegisterRow, type RegisterTower } from '../requests'

export interface NamedTower extends RegisterTower {
  towerName: string
}
/** What a draft keeps of a tower. */
export const plainTower = ({ id, lineId, lineName, towerNo }: RegisterTower): NamedTower => ({
  id,
  lineId,
  lineName,
  towerNo,
  towerName: towerText({ lineName, towerNo }),
})

/** The towers of the repairs that the user has looked at, the latest first. */
const repairTowers = () => lastFound<NamedTower[]>('repairTowers') ?? []
/** A maintenance crew has no towers of its own on the phone: without signal it is offered those that it works at. */
export function keepTowers(defects: readonly RegisterRow[]) {
  const towers = defects.flatMap(({ towerId: id, ...defect }) => (id ? plainTower({ ...defect, id }) : []))
  const now = new Map(towers.map(tower => [tower.id, tower]))
  const earlier = repairTowers().filter(({ id }) => !now.has(id))
  keepFound('repairTowers', [...now.values(), ...earlier].slice(0, 200))
}

/** The two ways to choose a tower: among the company's towers, or those of `lineId`; and among the ten nearest. */
export function towerPickers(server: Server, { lineId, looksAhead }: { lineId?: string; looksAhead: boolean }) {
  const { companyId } = context.user
  const near = nearTowers({
    label: towerText,
    async ask(at) {
      const ofRepairs = repairTowers()
      const towers = await towersAround(at, () => towersNear(at, { companyId }, onCloud(server)), ofRepairs)
      // those of the repairs do not begin with the nearest
      return towers === ofRepairs ? towers : towers.slice(0, 10)
    },
  })
  // not for a correction: it is often made at a desk, where no position can be had
  if (looksAhead) void near.look()

  /** How many towers the server sends on a page, which may be fewer than it was asked for. */
  let pageSize = 0
  async function loadTower(pageNo: number, search: string) {
    let count = 0
    const page = await serverPage<RegisterTower>(pageNo, {
      method: 'post',
      // hazards have no list of their own
      ...addressIn({ what: 'defect', server }, 'getTowerList'),
      params: { ...decodedTwice({ towerNo: search }), companyId, lineId: lineId || undefined },
      success: '1',
      paging: counted(12),
      took(answer) {
        // the main server counts within `t`, the cloud beside it
        const within = answer.t as { count?: number } | undefined
        count = Number(within?.count ?? answer.count)
      },
    })
    if ('refused' in page) return page
    if (pageNo === 1) pageSize = page.rows.length
    return { ...page, more: page.rows.length > 0 && pageNo * pageSize < count }
  }
  return {
    listed: () => pickOne({ title: '选择杆塔', placeholder: '输入杆塔号查找', pages: loadTower, label: towerText }),
    nearest: near.choose,
  }
}
