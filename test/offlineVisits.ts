import { vi } from 'vitest'
import { baseData } from '../demo/offline/baseData'
import { client, localFile, settled } from './client'
import { download } from './downloads'

/** What the tests of the visits without signal share. */
export const here = { latitude_gps: '36.66', longitude_gps: '117.05' }
/** A latitude so many metres north of there. */
export const north = (metres: number) => 36.66 + ((metres / 6378137) * 180) / Math.PI
export const standAway = (metres: number) => (client.fix = { ...client.fix, latitude: north(metres) })

/** Downloads the base data with these configuration items alone; several values are those of several companies. */
export function configure(items: Record<string, string | [company: string, value: string][]>) {
  baseData(client.world).cList = Object.entries(items).flatMap(([code, given]) =>
    (typeof given === 'string' ? [['qavwgzb', given]] : given).map(([companyId, value], index) => ({
      id: `${code}-${index}`,
      code,
      value,
      companyId,
      dictType: code === 'olvu_xunshi_zy' ? 'patrol_unit' : undefined,
    })),
  )
  return download.baseData()
}

/**
 * Has both single cameras answer p1.jpg, p2.jpg and so on. Returns a function that lists the bottom lines of their
 * watermarks.
 */
export function cameras() {
  let shots = 0
  client.script['Camera takePicture'] = client.script.takePhoto = () => localFile(`p${++shots}.jpg`)
  return () =>
    client.native.flatMap(([service, , args]) => {
      if (service === 'Camera') return (args[0] as { flagBottomText?: string }).flagBottomText ?? []
      return args[0] === 'takePhoto' ? JSON.parse(String(args[1])).flagBottomText : []
    })
}

/** The database answers after more turns than a request does. */
export async function until(done: () => unknown) {
  await vi.waitUntil(done, { interval: 5, timeout: 5000 })
  await settled()
}
