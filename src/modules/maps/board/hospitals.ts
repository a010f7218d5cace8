/*
 * Finds hospitals around the user's position and offers them both as a list and as marks on a map
 * layer. The loaded hospitals feed the list, and `renewed` redraws the marks from the hospitals it
 * is handed. A mark's data has the shape that opens the board's panel with actions.
 */
import { toast } from '@/core/feedback'
import { asList } from '@/core/locals'
import { getPosition } from '@/core/position'
import { textOr } from '@/domain/maps/windows'
import type { Degrees } from '@/domain/towers/records'
import { pagedList } from '@/kit/list'
import { unrefusedBare } from '@/kit/load'
import type { FieldMap, Mark } from '@/kit/map/map'
import type { BoardMark } from './marks'
import { hospitalPicture } from './pictures'

export interface Hospital {
  id: string
  name?: string
  phone?: string
  address?: string
  distance?: string | number
  longitudeGps?: Degrees
  latitudeGps?: Degrees
}
export const hospitalLines = ({ phone, address }: Hospital) => [
  `电话:${textOr(phone, '未知')}`,
  `地址:${textOr(address, '未知')}`,
]

function hospitalMark(map: FieldMap, hospital: Hospital): Mark[] {
  const { id, longitudeGps: jdgps, latitudeGps: wdgps } = hospital
  const at = map.place(`hospital ${id}`, jdgps, wdgps)
  const name = textOr(hospital.name, '未知')
  // Name, distance, phone and address make four lines, for which the panel covers 260 at the foot
  // of the map.
  const lines = [name, `距离:${textOr(hospital.distance, '未知')}`, ...hospitalLines(hospital)]
  // The phone number stays as it came, not replaced by "未知": the panel offers a call only when
  // `mobileNum` is filled.
  const data: BoardMark = { typeFlag: '6', id, name, title: '医院信息', lines, jdgps, wdgps, mobileNum: hospital.phone }
  return at ? [{ id, at, label: name, picture: hospitalPicture, data }] : []
}

/** The hospitals near the user, as a list and on the map. */
export function hospitalList(map: FieldMap) {
  const hospitalMarks = map.layer('hospitals')
  async function load() {
    const { lontitude: longitudeGps, latitude: latitudeGps } = await getPosition()
    const params = { longitudeGps, latitudeGps, typeName: '医院' }
    const request = { method: 'get', url: '/map/getBasCAdressData', params, timeout: 60_000 } as const
    return asList(await unrefusedBare<Hospital[]>(request))
  }
  function renewed(hospitals: Hospital[]) {
    // Clearing comes first, or hospitals from an earlier load would stay on the map. An empty
    // result therefore leaves none.
    hospitalMarks.clear()
    hospitalMarks.put(hospitals.flatMap(hospital => hospitalMark(map, hospital)))
    if (!hospitals.length) toast('需要录入医院信息(本功能提供医院位置、距离、电话等信息的展示，并支持导航功能)...')
  }
  return { hospitalMarks, lists_hospital: pagedList(load, { start: false, renewed }) }
}
