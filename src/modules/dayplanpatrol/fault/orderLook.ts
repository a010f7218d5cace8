import { spokenTime } from '@/kit/dates/format'
import type { RowLook } from '@/kit/list'
import { foundCodes, isFound } from './assumed'
import type { FaultOrder, FaultRegister, Patrol } from './records'

/** The first and the last tower between which the fault is thought to lie. */
export const stretch = ({ towerNoSt, towerNoEd }: FaultRegister = {}) =>
  [...new Set([towerNoSt, towerNoEd])].filter(Boolean).join('-')

export function orderLook({ patrolNo, senderName, patrolStatus, faultRegister }: FaultOrder): RowLook {
  const fault = faultRegister ?? {}
  return {
    title: fault.lineName ?? '故障巡视',
    // a status that is a bare code is not shown: it tells a lineman nothing
    right: /\p{Script=Han}/u.test(patrolStatus ?? '') ? patrolStatus : undefined,
    lines: [
      patrolNo && `巡视单号：${patrolNo}`,
      stretch(fault) && `故障区段：${stretch(fault)}`,
      fault.faultTimeStr && `故障时间：${spokenTime(fault.faultTimeStr)}`,
      senderName && `派单人：${senderName}`,
    ],
  }
}

/** What a lineman needs to know while he searches. */
export const briefFacts = ({ patrolNo, faultRegister }: FaultOrder) =>
  [
    ['巡视单号', patrolNo],
    ['线路', faultRegister?.lineName],
    ['故障区段', stretch(faultRegister ?? {})],
    ['故障时间', faultRegister?.faultTimeStr],
  ] as const

export const orderFacts = (order: FaultOrder, fault = order.faultRegister) =>
  [
    ...briefFacts(order),
    ['故障时天气', fault?.faultWeather],
    ['故障类别', fault?.category],
    ['重合闸', fault?.reclosingPole],
    ['故障录波', fault?.waveRecording],
    ['分布式测距', fault?.distributed],
    ['基本情况', fault?.faultBasInfo],
    ['调度信息', fault?.dispatch],
    ['故障简报', fault?.briefing],
    ['派单人', order.senderName],
    ['巡视人', order.taskPersonName],
    ['车牌号', order.carNum],
  ] as const

export const placeNamed = (found: boolean) => (found ? '故障位置' : '排查区段')
export const foundFacts = ({ order: { faultFound, spotWeather, profile }, place }: Patrol) =>
  [
    ['是否发现', foundCodes.find(({ value }) => value === String(faultFound))?.label ?? faultFound],
    [placeNamed(isFound(faultFound)), place.towerNoStr || '未填写'],
    ['现场天气', spotWeather],
    ['排查情况', profile],
  ] as const
