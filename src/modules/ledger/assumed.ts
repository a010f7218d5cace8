import { context } from '@/core/context'
import { type Params } from '@/core/http'
import type { Stored } from '@/core/refusals'

// Requests that no server is known to have; docs/servers/ lists them.

export const saveTower = (tower: Params): Stored => ({
  method: 'post',
  url: '/bas/saveTower',
  params: { ...tower, userId: context.user.id },
  timeout: 60_000,
  success: null,
})
export const deleteMyTower = (towerIds: string): Stored => ({
  method: 'post',
  url: '/user/deleteMyTower',
  params: { towerIds, ownerId: context.user.id },
  timeout: 60_000,
  success: null,
})
