import { loading, notice } from '@/core/feedback'
import { http, httpBare } from '@/core/http'
import { pickOne } from '@/kit/pick/pickRows'

/** Asks for one of the lines of a voltage grade; nothing when the server names none or the user gave up. */
export async function pickLine(voltageGrade: string) {
  const params = { status: 1, voltageGrade }
  const what = { method: 'get', url: '/olvuDetectionJcky/getAllLine', params } as const
  const { lineList: rows } = await loading(() => httpBare<{ lineList?: { id: string; lineName: string }[] }>(what))
  const line = rows && (await pickOne({ title: '线路选择', rows, label: one => one.lineName }))
  return line && { lineId: line.id, lineName: line.lineName }
}
/** The same for a tower of a line. */
export async function pickLineTower(lineId: string) {
  const what = { method: 'get', url: '/olvuDetectionJcky/getAllTower', params: { lineId } } as const
  const { t: rows } = await loading(() => http<{ id: string; towerNo: string }[]>(what))
  if (!rows?.length) return void notice('该线路下没有杆塔')
  const tower = await pickOne({ title: '杆塔选择', rows, label: one => one.towerNo })
  return tower && { towerId: tower.id, towerNo: tower.towerNo }
}
