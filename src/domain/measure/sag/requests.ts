import type { Request } from '@/core/http'
import { textOf } from '@/kit/form'
import type { SagSpan } from './fields'
import { type DesignSags, sagMarks, type WireType } from './rating'

// What the server knows of a span's sag. The online forms ask for one span, the download for all of a line.
// None of these answers has a status.

/** A span with its own length, and that of the span behind it. */
export interface ServerSagSpan extends SagSpan {
  spanLengthSt?: string | number
  spanLengthEd?: string | number
}
type Ask = <T>(request: Request) => Promise<T | undefined>

export async function chooseTower(ask: Ask, lineId: string, type: WireType) {
  const spans = await ask<ServerSagSpan[]>({
    method: 'get',
    url: '/facheLineApp/chooseTower',
    params: { lineId, type },
  })
  return Array.isArray(spans) ? spans : []
}

/** The design sags in the order of `sagMarks`. */
export async function getDesignSag(ask: Ask, startTowerId: string, endTowerId: string, type: WireType) {
  const params = { startTowerId, endTowerId, type }
  const sags = await ask<DesignSags>({ method: 'post', url: '/facheLineApp/getDesignSag', params })
  return sagMarks.map(mark => textOf(sags?.[mark]))
}

/** The length of the span before that tower; 0 where the line begins. */
export async function selectPreTower(ask: Ask, lineId: string, towerNo?: string) {
  const url = '/fallochiLineApp/selectPreTower'
  const before = await ask<{ spanLength?: string | number }>({ method: 'post', url, params: { lineId, towerNo } })
  return before ? textOf(before.spanLength) : '0'
}
