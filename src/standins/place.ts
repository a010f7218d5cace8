import { toast } from '@/core/feedback'
import { getNowFormatDate } from '@/core/dates'
import { isOffLine } from '@/core/offlineMode'
import { completePosition } from '@/core/position'
import { type Fix, phone } from '@/plugins/phone'
import gcoord from 'gcoord'
import type { Commands } from '.'

type Point = Pick<Fix, 'latitude' | 'longitude'>
/** A measured point in the national datum and in that of the map service, under the names that all requests use. */
export function otherDatums({ longitude, latitude }: Point) {
  const texts = (point: number[]) => point.map(degrees => degrees.toFixed(7))
  const [googlejd, googlewd] = texts(gcoord.transform([longitude, latitude], gcoord.WGS84, gcoord.GCJ02))
  const [baidujd, baiduwd] = texts(gcoord.transform([longitude, latitude], gcoord.WGS84, gcoord.BD09))
  return { googlejd, googlewd, baidujd, baiduwd }
}

/** There is no spoken navigation in a browser; a map with the route is the next best. */
const route = (vehicle: string) => async (destination: string, name: string) => {
  const [baiduwd, baidujd] = destination.split(',').map(Number)
  const [longitude, latitude] = gcoord.transform([baidujd, baiduwd], gcoord.BD09, gcoord.WGS84)
  toast(`在地图网页中打开到${name}的路线；语音导航需要手机客户端`, 'top', 4000)
  const from = await phone.fix().then(
    at => `${at.latitude},${at.longitude}`,
    () => '',
  )
  const outside = true
  const points = `${from};${latitude.toFixed(6)},${longitude.toFixed(6)}`
  await phone.browse(`https://www.openstreetmap.org/directions?engine=fossgis_osrm_${vehicle}&route=${points}`, outside)
  return 'ok'
}

export const commands: Commands = {
  '1': route('car'),
  '2': route('bike'),
  '3': route('foot'),
  /** The full record of one fix; the address is the server's, and missing without a connection. */
  async 'LocationProvider getPosition'() {
    // whoever needs an exact fix looks at its `accuracy`
    const fix = await phone.fix({ approximate: true })
    const place = isOffLine() ? {} : await completePosition(fix, true).catch(() => ({}))
    return {
      latitude: fix.latitude,
      lontitude: fix.longitude,
      altitude: fix.altitude ?? '',
      accuracy: fix.accuracy,
      ...otherDatums(fix),
      ...place,
      time: getNowFormatDate(),
      dwfs: '1',
      dwjk: '1',
    }
  },
}
