import { context } from '@/core/context'
import { type Params, refusedInWords } from '@/core/http'
import { askCovered } from './askCovered'

/**
 * Requests that no server is known to have; docs/servers/ lists them. Their success codes are not known either: each
 * returns the server's words when it refuses, else nothing.
 */
const refusalOf = async (text: string, url: string, params: Params) =>
  refusedInWords(await askCovered(text, { method: 'post', url, params }))

export const saveTower = (tower: Params) =>
  refusalOf('正在提交...', '/bas/saveTower', { ...tower, userId: context.user.id })

export const deleteMyTower = (towerIds: string) =>
  refusalOf('删除中...', '/user/deleteMyTower', { towerIds, ownerId: context.user.id })
