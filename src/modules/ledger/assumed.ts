import { context } from '@/core/context'
import { type Params, type Request } from '@/core/http'

// Requests that no server is known to have; docs/servers/ lists them.

export const saveTower = (tower: Params): Request => ({
  method: 'post',
  url: '/bas/saveTower',
  params: { ...tower, userId: context.user.id },
  timeout: 60_000,
})
export const deleteMyTower = (towerIds: string): Request => ({
  method: 'post',
  url: '/user/deleteMyTower',
  params: { towerIds, ownerId: context.user.id },
  timeout: 60_000,
})
