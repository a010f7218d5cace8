import { choose, showToastTop } from '@/core/feedback'
import { asList } from '@/core/locals'
import { enterInto, type Field, gaps, passes } from '@/kit/form'
import { ticks } from '@/kit/ticks/ticks'
import { wireOperations } from './assumed'
import type { DayRecord, TeamUser, Wire, WireEntry, WireRecord } from './record'

export interface WireChoice {
  record: DayRecord
  entry: WireEntry
  /** All grounding wires of the project. */
  wires: Wire[]
  pickCrew(): Promise<TeamUser[] | undefined>
}
const operationOf = ({ jdxStatus }: Pick<Wire, 'jdxStatus'>) =>
  wireOperations.find(({ value }) => value === String(jdxStatus))?.text ?? ''
export const wireFacts = (wire: WireRecord) =>
  [operationOf(wire), wire.jdxUserName, wire.jdxDateTimeStr, wire.jdxPlace].filter(Boolean).join('，')
const holds = (wires: Wire[], { towerId, jdxStatus }: Wire) =>
  wires.some(wire => wire.towerId === towerId && String(wire.jdxStatus) === String(jdxStatus))

/** Records who has hung or removed which wires, where and when. */
export function wirePanel({ record, entry, wires, pickCrew }: WireChoice, done: (added: WireRecord[]) => void) {
  const recorded = asList(record.jdxRecordList)
  // what was hung today may also come down today, and the cloud hears of both only when the day is finished
  const hungToday = recorded.filter(wire => String(wire.jdxStatus) === '1').map(wire => ({ ...wire, jdxStatus: '2' }))
  const offered: Wire[] = [...wires, ...hungToday.filter(wire => !holds(wires, wire))]
  const listed = () => offered.filter(wire => operationOf(wire) === entry.operation)
  const ticked = ticks(listed, {
    key: ({ id, towerId, jdxName }) => [id, towerId, jdxName].join(' '),
    tapped: keepTicks,
  })
  ticked.keys = entry.ticked ?? []
  function keepTicks() {
    enterInto(entry, { ticked: ticked.keys as string[] })
  }

  async function chooseOperation() {
    const at = await choose('选择操作类型', wireOperations, '离开')
    if (at === undefined) return
    const operation = wireOperations[at].text
    ticked.clear()
    keepTicks()
    if (!offered.length) return void showToastTop('暂未发现数据')
    if (!offered.some(wire => operationOf(wire) === operation)) showToastTop(`接地线${operation}已完成了`)
    return { operation }
  }
  async function choosePersons() {
    const crew = await pickCrew()
    if (!crew) return
    const userIds = crew.map(user => user.userId)
    const userNames = crew.map(user => user.userName)
    return { jdxUserId: userIds.join(','), jdxUserName: userNames.join('、') }
  }
  const fields: Field<WireEntry>[] = [
    { key: 'operation', label: '操作类型', required: true, choose: chooseOperation },
    { key: 'jdxUserId', labelKey: 'jdxUserName', label: '操作人', required: true, choose: choosePersons },
    { key: 'jdxDateTime', label: '操作时间', required: true, date: { kind: 'minute' } },
    { key: 'jdxPlace', label: '位置' },
  ]

  function confirm() {
    if (!passes([...gaps(fields, entry), [!ticked.chosen.length, '请选择接地线！']], 'toast')) return
    const { id: jxRecordId, proInfoId, oneTicketId, groupTaskId } = record
    const { jdxUserId, jdxUserName, jdxPlace = '', jdxDateTime: jdxDateTimeStr } = entry
    const common = { jxRecordId, proInfoId, oneTicketId, groupTaskId, jdxUserId, jdxUserName, jdxPlace, jdxDateTimeStr }
    const isRecorded = (wire: Wire) => holds(recorded, wire)
    for (const wire of ticked.chosen.filter(isRecorded)) showToastTop(`${wire.jdxName ?? '接地线'}选过了!`)
    // each is a new record: the id of the wire itself is not sent
    done(ticked.chosen.filter(wire => !isRecorded(wire)).map(wire => ({ ...wire, ...common, id: '' })))
  }
  return { entry, fields, listed, ticked, confirm }
}
