import { encodeParams, endingAfter } from '@/core/http'
import { installation } from '@/core/installation'
import type { Position } from '@/core/position'
import type { DayRecord } from './record'

export interface WeatherAnswer {
  errcode?: string | number
  wea?: string
  tem_day?: string
  tem_night?: string
  win?: string
  win_speed?: string
}

/**
 * The weather at a place, as a record holds it. Where it cannot be had the record goes without, and the user is told
 * nothing.
 */
export async function weatherAt({ district, city }: Position): Promise<Partial<DayRecord>> {
  const { weather: service } = await installation()
  // the service knows places without their 区 or 市
  const place = (district || city)?.slice(0, -1)
  if (!service?.url || !place) return {}
  const query = encodeParams({ appid: service.appid, appsecret: service.appsecret, unescape: '1', city: place })
  // not through `http`: the service is none of ours, and learns nothing of the session
  const answer: WeatherAnswer | undefined = await fetch(`${service.url}/free/day?${query}`, {
    signal: endingAfter(5000),
  })
    .then(got => got.json())
    .catch(() => undefined)
  if (!answer?.wea || String(answer.errcode) === '100') return {}
  const { wea, tem_night, tem_day, win, win_speed } = answer
  const degrees = [tem_night, tem_day].filter(degree => (degree ?? '') !== '')
  return { weather: wea, temperature: degrees.map(degree => `${degree}℃`).join('~'), wind: [win, win_speed].join('') }
}
